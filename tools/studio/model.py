"""Reads model files and calculates the positions of bricks. Needs only Python; lengths are in millimetres."""
import json
from pathlib import Path

import parts
from shapes import PITCH, PLATE

MODELS = Path(__file__).resolve().parents[2] / 'server/bricks/data/models'


def load(name):
    """`name`: id of a model or path of its file."""
    path = Path(name)
    return json.loads((path if path.suffix == '.json' else MODELS / f'{name}.json').read_text())


def bricks(model):
    """Returns all bricks with the number of their step, from 1."""
    return [(brick, number) for number, step in enumerate(model['steps'], 1) for brick in step]


def quarter_turn_matrix(turns):
    cos, sin = ((1, 0), (0, 1), (-1, 0), (0, -1))[turns % 4]
    return [[cos, -sin, 0], [sin, cos, 0], [0, 0, 1]]


def multiply(a, b):
    return [[sum(a[i][k] * b[k][j] for k in range(3)) for j in range(3)] for i in range(3)]


def brick_transform(brick):
    """Returns the rotation matrix of a brick and the centre of its underside."""
    x, y, z = brick['at']
    rotation = quarter_turn_matrix(brick.get('turn', 0))
    top = brick.get('top')
    if top:
        # `top`: direction in which the part's top points. If the top points sideways, the part's back points
        # up. If the top points up or down, the back points backwards.
        back_direction = [0, 0, 1] if not top[2] else [0, 1, 0]
        right_direction = [back_direction[1] * top[2] - back_direction[2] * top[1], back_direction[2] * top[0] - back_direction[0] * top[2], back_direction[0] * top[1] - back_direction[1] * top[0]]
        rotation = multiply([[right_direction[i], back_direction[i], top[i]] for i in range(3)], rotation)
    else:
        part = parts.parts[brick['part']]
        width, depth = (part['width'], part['depth'])[::-1 if brick.get('turn', 0) % 2 else 1]
        x, y = x + width / 2, y + depth / 2
    return rotation, (x * PITCH, y * PITCH, z * PLATE)
