"""Lays loose bricks on a table, spread out or on a heap. Lengths are in studs."""
import math

import numpy as np
from mathutils import Euler, Matrix, geometry
from PIL import Image, ImageDraw, ImageFilter

PIXELS_PER_STUD = 8


def spread_out(pieces, size, rng, roundness, gap):
    """Lays all pieces upright within a rectangle, as far apart as possible.

    `size`: width and depth of the rectangle; `roundness`: 2 for an ellipse, more for corners that are less
    round; `gap`: largest distance between pieces that is tried."""
    by_size = sorted(pieces, key=lambda piece: -piece.size[0] * piece.size[1])
    occupied = Image.new('L', [round(length * PIXELS_PER_STUD) for length in size])
    while not all(lay_down(piece, occupied, size, gap, roundness, rng) for piece in by_size):
        gap *= .85
        occupied.paste(0, (0, 0, *occupied.size))


def lay_down(piece, occupied, size, gap, roundness, rng, attempts=1000):
    """Lays a piece on a free place, and marks it in the picture `occupied`. Returns False if there is none."""
    half_size, margin = np.array(size) / 2, round(gap * PIXELS_PER_STUD)
    for _ in range(attempts):
        x, y = rng.uniform(-1, 1) * half_size[0], rng.uniform(-1, 1) * half_size[1]
        transform = Matrix.Translation((x, y, piece.size[2] / 2)) @ Matrix.Rotation(rng.randrange(4) * math.pi / 2 + rng.gauss(0, .35), 4, 'Z') @ Matrix.Translation(-piece.centre)
        points = outermost_points(piece, transform)[:, :2]
        if ((abs(points) / half_size) ** roundness).sum(1).max() > 1:
            continue
        area, mask = footprint(points + half_size, margin)
        if not (np.asarray(occupied.crop(area)) & np.asarray(mask.filter(ImageFilter.MaxFilter(2 * margin + 1)))).any():
            occupied.paste(255, area[:2], mask)
            piece.object.matrix_world = transform
            return True
    return False


def heap(pieces, size, rng):
    """Lays the pieces on one heap. `size`: its radii in x and y."""
    middle = max(size) + 10
    heights = np.zeros([round(2 * middle * PIXELS_PER_STUD)] * 2)
    for piece in sorted(pieces, key=lambda piece: -piece.radius * rng.uniform(.4, 1)):
        tilt = rng.choices([0, math.pi, math.pi / 2], [5, 4, 1])[0]
        rotation = Euler((tilt + rng.gauss(0, .16), rng.gauss(0, .16), rng.uniform(0, math.tau))).to_matrix().to_4x4()
        distance, direction = rng.random() ** .7, rng.uniform(0, math.tau)
        x, y = size[0] * distance * math.cos(direction), size[1] * distance * math.sin(direction)
        transform = Matrix.Translation((x, y, 0)) @ rotation @ Matrix.Translation(-piece.centre)
        points = outermost_points(piece, transform)
        (left, top, right, bottom), mask = footprint(points[:, :2] + middle)
        is_covered = np.asarray(mask) > 0
        below = heights[top:bottom, left:right]
        # A few raised corners below don't hold a piece up.
        lowest = np.percentile(below[is_covered], 90)
        piece.object.matrix_world = Matrix.Translation((0, 0, lowest - points[:, 2].min())) @ transform
        below[is_covered] = lowest + np.ptp(points[:, 2])


def outermost_points(piece, transform):
    matrix = np.array(transform)
    return piece.hull @ matrix[:3, :3].T + matrix[:3, 3]


def footprint(points, margin=0):
    """Returns the area that a piece covers, in pixels, and a mask of it. `margin`: pixels around it."""
    outline = points[geometry.convex_hull_2d(points.tolist())] * PIXELS_PER_STUD
    left, top = (int(v) for v in outline.min(0) - margin)
    right, bottom = (int(v) for v in outline.max(0) + margin + 1)
    mask = Image.new('L', (right - left, bottom - top))
    ImageDraw.Draw(mask).polygon([tuple(point) for point in outline - [left, top]], fill=255)
    return (left, top, right, bottom), mask
