"""Do the boxes that the finder learns from still lie on their bricks, however a photo is cut and turned?
/usr/bin/python3 train_test.py"""
import math
import tempfile

import cv2
import numpy as np

import train
from scenes import CLEAR, HEIGHT, LINEAR, PIECE, WIDTH

TABLE = np.array([20, 20, 20])


def photo(path):
    """Flat bricks on a dark table, each in its colour; gives them as they are in the picture."""
    colours = [i for i in range(len(LINEAR)) if not CLEAR[i] and LINEAR[i].min() > 0.1][:12]
    picture, rows = np.full((HEIGHT, WIDTH, 3), TABLE, 'u1'), np.zeros(len(colours), PIECE)
    for i, (row, colour) in enumerate(zip(rows, colours)):
        middle, degrees = (200 + 400 * (i % 3), 200 + 400 * (i // 3)), 25 * i - 80
        corners = cv2.boxPoints((middle, (240, 80), degrees))
        shade = (255 * LINEAR[colour] ** (1 / 2.2)).tolist()
        cv2.fillConvexPoly(picture, corners.round().astype('i'), shade)
        row['colour'], row['visible'], row['box'] = colour, 1, (*corners.min(0), *corners.max(0))
        row['length'], row['breadth'], row['angle'], row['pitch'] = 240, 80, math.radians(degrees), 40
    cv2.imwrite(path + '.jpg', picture[..., ::-1], [1, 95])
    np.save(path + '.npy', rows)


def shows(window, x, y):
    """Whether a brick lies there; None outside the window."""
    x, y = round(x), round(y)
    if not (2 <= x < train.WINDOW - 2 and 2 <= y < train.WINDOW - 2):
        return None
    return window.picture[y, x].min() > 60


with tempfile.TemporaryDirectory() as folder:
    photo(folder + '/1')
    rng, seen = np.random.default_rng(1), 0
    for _ in range(60):
        window = train.window(folder + '/1', rng)
        for (left, top, right, bottom), angle, (length, breadth, _) in zip(*window[1:4]):
            x, y, along, across = (left + right) / 2, (top + bottom) / 2, length / 2, breadth / 2
            for off, is_brick in ((-5, True), (5, False)):  # pixels beyond each of its four edges
                for way, reach in (
                    (0, along),
                    (math.pi, along),
                    (math.pi / 2, across),
                    (-math.pi / 2, across),
                ):
                    far = reach + off
                    spot = x + far * math.cos(angle + way), y + far * math.sin(angle + way)
                    shown = shows(window, *spot)
                    assert shown in (None, is_brick), f'{spot} of a brick at {x}, {y}'
                    seen += shown is not None
    assert seen > 1000, 'hardly a brick was seen'
print(f'{seen} places are as they should be')
