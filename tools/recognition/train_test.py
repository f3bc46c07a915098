"""Tests that the finder's training boxes match the bricks, however a photo is cropped and rotated, and that a
namer still knows its parts when the catalogue grows.

/usr/bin/python3 train_test.py"""
import math
import tempfile

import cv2
import numpy as np
import torch

import train
from scenes import IS_TRANSPARENT, HEIGHT, LINEAR_RGB, PARTS, PIECE_DTYPE, WIDTH

TABLE = np.array([20, 20, 20])


def write_photo(path):
    """Writes a photo of flat bricks on a dark table, and their data."""
    colours = [i for i in range(len(LINEAR_RGB)) if not IS_TRANSPARENT[i] and LINEAR_RGB[i].min() > 0.1][:12]
    picture, rows = np.full((HEIGHT, WIDTH, 3), TABLE, 'u1'), np.zeros(len(colours), PIECE_DTYPE)
    for i, (row, colour) in enumerate(zip(rows, colours)):
        centre, degrees = (200 + 400 * (i % 3), 200 + 400 * (i // 3)), 25 * i - 80
        corners = cv2.boxPoints((centre, (240, 80), degrees))
        pixel_colour = (255 * LINEAR_RGB[colour] ** (1 / 2.2)).tolist()
        cv2.fillConvexPoly(picture, corners.round().astype('i'), pixel_colour)
        row['colour'], row['visible'], row['box'] = colour, 1, (*corners.min(0), *corners.max(0))
        row['length'], row['breadth'], row['angle'], row['pitch'] = 240, 80, math.radians(degrees), 40
    cv2.imwrite(path + '.jpg', picture[..., ::-1], [1, 95])
    np.save(path + '.npy', rows)


def is_brick_at(crop, x, y):
    """Whether the pixel shows a brick. Returns None outside of the crop."""
    x, y = round(x), round(y)
    if not (2 <= x < train.CROP_SIZE - 2 and 2 <= y < train.CROP_SIZE - 2):
        return None
    return crop.picture[y, x].min() > 60


def most_probable_part(namer, parts):
    pictures, features = torch.zeros(1, 3, namer.SIDE, namer.SIDE), torch.ones(1, 6)
    return parts[namer.eval()(pictures, features)[0].argmax()]


with tempfile.TemporaryDirectory() as folder:
    known_parts = [part for part in reversed(PARTS) if part != '3005'] + ['former part']
    namer = train.networks.Namer(len(known_parts))
    namer.part.bias.data[known_parts.index('3004')] += 9
    train.save_weights(namer.state_dict(), folder + '/namer.pt', known_parts)
    assert most_probable_part(train.load_network('namer', folder + '/namer.pt'), PARTS) == '3004'

    write_photo(folder + '/1')
    rng, checked = np.random.default_rng(1), 0
    for _ in range(60):
        crop = train.random_crop(folder + '/1', rng)
        for (left, top, right, bottom), angle, (length, breadth, _) in zip(*crop[1:4]):
            x, y, half_length, half_breadth = (left + right) / 2, (top + bottom) / 2, length / 2, breadth / 2
            for offset, is_brick in ((-5, True), (5, False)):  # pixels outwards from each edge
                for side_angle, side_distance in (
                    (0, half_length),
                    (math.pi, half_length),
                    (math.pi / 2, half_breadth),
                    (-math.pi / 2, half_breadth),
                ):
                    distance = side_distance + offset
                    point_x = x + distance * math.cos(angle + side_angle)
                    point_y = y + distance * math.sin(angle + side_angle)
                    result = is_brick_at(crop, point_x, point_y)
                    assert result in (None, is_brick), f'{point_x}, {point_y} of a brick at {x}, {y}'
                    checked += result is not None
    assert checked > 1000, 'hardly a brick was seen'
print(f'{checked} places are as they should be')
