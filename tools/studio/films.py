"""Renders the bricks from which films/make.js makes the films.

blender -b -P films.py -- COMMAND   (see README.md)"""
import json
import math
import random
import sys
from pathlib import Path

sys.path.insert(0, str(Path(__file__).resolve().parent))

import bpy
import numpy as np
from mathutils import Matrix, Vector
from PIL import Image, ImageFilter

import film
import pile
import spread
import stage

PIXELS_PER_STUD = 36
# Scale at which the films show the bricks, and number of pictures in a flight. films/draw.js repeats both.
FLIGHT_PIXELS_PER_STUD, FLIGHT_FRAMES = 21.5, 48
# The bricks that lie on the table in all films.
BRICKS = [
    ('3001', 'Bright Pink'), ('3001', 'Green'), ('3001', 'Lime'), ('3002', 'Blue'), ('3003', 'Orange'), ('3003', 'Green'), ('3010', 'Red'),
    ('3941', 'Blue'), ('3941', 'Red'), ('553', 'Yellow'), ('14769', 'Yellow'), ('3068b', 'Medium Azure'), ('3039', 'Reddish Brown'), ('15068', 'Tan'),
    ('2431', 'White'), ('63864', 'Medium Azure'), ('2357', 'Red'), ('3023', 'Yellow'), ('3004', 'Yellow'), ('3004', 'Medium Azure'), ('3023', 'Medium Azure'),
    ('3069b', 'Blue'), ('3069b', 'Red'), ('11477', 'Yellow'), ('3040', 'Orange'), ('3005', 'Medium Azure'), ('3024', 'Orange'), ('54200', 'Orange'),
    ('3024', 'Blue'), ('3070b', 'Yellow'), ('4589', 'Light Bluish Gray'), ('3062b', 'Lime'), ('98138', 'White'), ('6014', 'White'),
]
# Large plates that cover other bricks: part, colour, and position and quarter turns in their picture.
PLATES = [
    ('3036', 'Green', -6, 6, 0), ('11213', 'Yellow', 3, 6, 0), ('3035', 'Light Bluish Gray', -8, -3, 1), ('3030', 'Dark Azure', -3, -4, 1),
    ('3034', 'Red', 1, -3, 1), ('3795', 'White', 4, -2, 1),
]
SIZE = 17, 21.5  # width and depth of the table's part on which they lie, in studs


def look_down(size, pixels_per_stud=PIXELS_PER_STUD):
    """Adds a distant camera, to which all bricks show only their tops. Returns the size of its picture."""
    camera = stage.add_camera(200)
    camera.data.sensor_fit = 'HORIZONTAL'
    camera.location.z = size[0] * camera.data.lens / 36
    return [round(length * pixels_per_stud) for length in size]


def add_pieces(bricks):
    pieces = [pile.Piece(*brick) for brick in bricks]
    for index, piece in enumerate(pieces, 1):
        piece.object.pass_index = index
    return pieces


def add_bricks():
    pieces = add_pieces(BRICKS)
    spread.spread_out(pieces, SIZE, random.Random(1), roundness=5, gap=.8)
    return pieces


def bricks(folder, draft=False):
    """Each brick on a transparent background, and a list of their places."""
    save_pieces(add_bricks(), [length + 1 for length in SIZE], folder, 'bricks', draft)


def plates(folder, draft=False):
    """The same for the large plates."""
    pieces = add_pieces([plate[:2] for plate in PLATES])
    for piece, (_, _, x, y, turns) in zip(pieces, PLATES):
        piece.object.matrix_world = Matrix.Translation((x, y, 0)) @ Matrix.Rotation(turns * math.pi / 2, 4, 'Z')
    save_pieces(pieces, (22, 20), folder, 'plates', draft)


def flight(folder, draft=False):
    """The bricks on a heap, and how a hand spreads them out: a picture for each frame."""
    pieces = add_bricks()
    goals = [piece.object.matrix_world.copy() for piece in pieces]
    spread.heap(pieces, (4.5, 4.5), random.Random(6))
    starts = [piece.object.matrix_world.copy() for piece in pieces]
    from_top = sorted(range(len(pieces)), key=lambda index: -starts[index].translation.z)
    picture_size = look_down([length + 4 for length in SIZE], FLIGHT_PIXELS_PER_STUD)
    stage.add_studio(-70, floor=False)
    for frame in range(FLIGHT_FRAMES):
        for order, index in enumerate(from_top):
            moved = min(1, max(0, (frame - order / len(pieces) * (FLIGHT_FRAMES - 17)) / 16))
            pieces[index].object.matrix_world = between(starts[index], goals[index], moved * moved * (3 - 2 * moved))
        bpy.context.view_layer.update()
        light, ids = film.render_light(*picture_size, 4 if frame or draft else 16, is_transparent=True, bounces=3)
        film.save(film.without_floor(light), folder / f'flight-{frame:02}.webp', 95)
        if not frame:
            save_visible(pieces, ids, folder)


def between(start, goal, share):
    """Returns the position of a brick that a hand moves from one place to another."""
    position, rotation, _ = start.decompose()
    goal_position, goal_rotation, _ = goal.decompose()
    position = position.lerp(goal_position, share) + Vector((0, 0, 5 * math.sin(math.pi * share)))
    return Matrix.Translation(position) @ rotation.slerp(goal_rotation, share).to_matrix().to_4x4()


def save_visible(pieces, ids, folder, count=14):
    """Saves the places of those bricks in the heap that can be seen best."""
    places = []
    for index, piece in enumerate(pieces, 1):
        rows, columns = np.nonzero(ids == index)
        if len(rows):
            x, y = (columns.min() + columns.max() + 1 - ids.shape[1]) / 2, (rows.min() + rows.max() + 1 - ids.shape[0]) / 2
            size = np.ptp(columns) + 1, np.ptp(rows) + 1
            place = dict(zip(('x', 'y', 'width', 'depth'), (float(v) / FLIGHT_PIXELS_PER_STUD for v in (x, y, *size))))
            places.append((len(rows) / np.prod(sorted(piece.size)[1:]), place))
    places.sort(key=lambda place: -place[0])
    (folder / 'flight.json').write_text(json.dumps([place for _, place in places[:count]]))


def save_pieces(pieces, size, folder, name, draft):
    """Saves a picture of each piece, and a JSON file with the centres of their pictures in studs."""
    picture_size = look_down(size)
    stage.add_studio(-70, floor=False)  # light from the upper left
    bpy.context.view_layer.update()
    light, ids = film.render_light(*picture_size, 8 if draft else 32, is_transparent=True)
    picture, places = np.uint8(film.without_floor(light).clip(0, 1) * 255 + .5), []
    for index, piece in enumerate(pieces, 1):
        mask = Image.fromarray(np.uint8((ids == index) & (picture[..., 3] > 100)) * 255).filter(ImageFilter.MaxFilter(3))
        left, top, right, bottom = mask.getbbox()
        sprite = Image.fromarray(picture)
        sprite.putalpha(Image.fromarray(np.minimum(picture[..., 3], mask)))
        sprite.crop((left, top, right, bottom)).save(folder / f'{name}-{index:02}.png')
        places.append({
            'x': (left + right - picture_size[0]) / 2 / PIXELS_PER_STUD, 'y': (top + bottom - picture_size[1]) / 2 / PIXELS_PER_STUD,
            'width': (right - left) / PIXELS_PER_STUD, 'depth': (bottom - top) / PIXELS_PER_STUD, 'height': float(piece.size[2]),
        })
    (folder / f'{name}.json').write_text(json.dumps(places))


if __name__ == '__main__':
    bpy.ops.wm.read_factory_settings(use_empty=True)
    arguments = sys.argv[sys.argv.index('--') + 1:]
    folder = film.SCRATCH / 'films'
    folder.mkdir(parents=True, exist_ok=True)
    {f.__name__: f for f in (bricks, plates, flight)}[arguments[0]](folder, draft='--draft' in arguments)
