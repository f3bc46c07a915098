"""Renders the photos that explain how to photograph a pile.

blender -b -P rules.py -- FOLDER/RULE.webp ...   (see README.md)"""
import itertools
import math
import random
import sys
from pathlib import Path

sys.path.insert(0, str(Path(__file__).resolve().parent))

import bpy
import numpy as np
from mathutils import Matrix, Vector
from PIL import Image, ImageDraw, ImageFilter

import film
import materials
import pile
import spread
import stage

WIDTH, HEIGHT = 540, 720
TABLE = 29, 38.7  # width and depth of what the camera sees, in studs
COLOURS = ['Yellow', 'Medium Azure', 'Orange', 'Red', 'Blue', 'Lime', 'White', 'Yellow', 'Green', 'Medium Azure', 'Bright Pink', 'Orange', 'Light Bluish Gray', 'Blue', 'Red', 'Tan', 'Lime', 'Reddish Brown']
PARTS = {  # number of pieces of each part
    '3001': 10, '3002': 5, '3003': 12, '3004': 7, '3005': 6, '3010': 5, '3009': 4, '3622': 3, '2357': 5, '3020': 3, '3022': 3, '3023': 5, '3024': 4,
    '3710': 3, '3666': 2, '2431': 2, '3069b': 4, '3068b': 3, '3039': 4, '3040': 3, '15068': 2, '11477': 3, '3941': 3, '3062b': 3, '4589': 2, '6141': 3,
    '14769': 1, '553': 1, '33291': 1, '6014': 2,
}


def choose_pieces():
    numbers = [number for number, count in PARTS.items() for _ in range(count)]
    return [pile.Piece(number, 'White' if number == '6014' else COLOURS[i % len(COLOURS)]) for i, number in enumerate(numbers)]


def look_down():
    camera = stage.add_camera(75)
    camera.data.sensor_fit = 'HORIZONTAL'
    camera.location.z = TABLE[0] * camera.data.lens / camera.data.sensor_width


def add_window():
    stage.set_sky(.5, '#CDCDCD', '#FFFFFF')
    stage.add_window_light((-1, .55, .95), 240, (90, 120), 1.75, (1, .985, .955))


def good(pieces):
    look_down()
    stage.add_plane('ground', materials.ground('paper'), 900)
    add_window()


def dark(pieces):
    """In the evening, with a lamp at the left that throws long shadows."""
    look_down()
    stage.add_plane('ground', materials.ground('paper'), 900)
    stage.set_sky(.03, '#8C97AD', '#C8D2E4')
    stage.add_window_light((-.75, 1, .36), 62, (5, 5), 1.5, (1, .66, .36))


def face_down(pieces):
    """Bricks that lie on their studs."""
    for piece in pieces:
        piece.object.matrix_world = piece.object.matrix_world @ Matrix.Translation(piece.centre) @ Matrix.Rotation(math.pi, 4, 'X') @ Matrix.Translation(-piece.centre)
    good(pieces)


def patterned(pieces):
    """On a colourful cloth."""
    look_down()
    stage.add_plane('ground', patchwork(), 96)
    add_window()


def patchwork():
    """Returns a cloth of squares with stripes, dots, checks and triangles."""
    rng, side, count = random.Random(4), 128, 16
    picture = Image.new('RGB', (side * count, side * count))
    draw = ImageDraw.Draw(picture)
    for left, top in itertools.product(range(0, picture.width, side), repeat=2):
        background, colour = rng.sample(['#E8542F', '#F2A93B', '#2F7F86', '#27446E', '#EFE3C8', '#DF87A6', '#7FA650'], 2)
        draw.rectangle((left, top, left + side, top + side), background)
        kind = rng.choice(['stripes', 'checks', 'dot', 'triangle'])
        if kind == 'stripes':
            for x in range(0, side, 32):
                draw.rectangle((left + x, top, left + x + 15, top + side), colour)
        elif kind == 'checks':
            for x, y in itertools.product(range(0, side, 32), repeat=2):
                draw.rectangle((left + x, top + y, left + x + 15, top + y + 15), colour)
                draw.rectangle((left + x + 16, top + y + 16, left + x + 31, top + y + 31), colour)
        elif kind == 'dot':
            draw.ellipse((left + 16, top + 16, left + side - 16, top + side - 16), colour)
        else:
            draw.polygon(((left, top), (left + side, top), (left, top + side)), colour)
    nodes = materials.Nodes('patchwork')
    image = bpy.data.images.new('patchwork', *picture.size)
    image.pixels.foreach_set((np.asarray(picture.convert('RGBA'), np.float32) / 255).ravel())
    image.pack()
    return nodes.finish(Base_Color=nodes.add('TexImage', settings={'image': image}, Vector=nodes.coordinates((1 / 96, 1 / 96, 1))), Roughness=.95, Specular=.1)


def overlapping(pieces):
    """A heap, in which most bricks are hidden."""
    spread.heap(pieces + choose_pieces(), (11, 15), random.Random(8))
    good(pieces)


def slanted(pieces):
    """From the side, and far away."""
    angle, elevation = math.radians(-62), math.radians(36)
    backwards = Vector((math.cos(angle) * math.cos(elevation), math.sin(angle) * math.cos(elevation), math.sin(elevation)))
    camera = stage.add_camera(32)
    camera.location, camera.rotation_euler = backwards * 82 + Vector((0, 0, 3)), backwards.to_track_quat('Z', 'Y').to_euler()
    stage.add_plane('ground', materials.ground('wood'), 900, (0, 0, -.05))
    stage.add_plane('sheet', materials.ground('paper'), tuple(1.04 * length for length in TABLE))
    stage.add_plane('wall', materials.plain('wall', '#E9E1D6', 1.0), 900, backwards * -190, (math.pi / 2, 0, angle + math.pi / 2))
    stage.set_sky(.75, '#E9EEF2', '#FFFFFF')
    stage.add_sun((-.8, .2, 1), 2.2, 4, (1, .95, .88))


RULES = {f.__name__.replace('_', '-'): f for f in (good, dark, face_down, overlapping, patterned, slanted)}


def blurred(sharp):
    """Returns a photo as a moving phone would have taken it."""
    frames = [np.asarray(sharp.rotate(step * .09, Image.BICUBIC, translate=(step * .9, step * .5)), np.float32) for step in range(-16, 17)]
    picture = Image.fromarray(np.uint8(np.mean(frames, 0))).filter(ImageFilter.GaussianBlur(2.5))
    return picture.resize(picture.size, Image.BICUBIC, (24, 32, WIDTH - 24, HEIGHT - 32))


def main(output_files, draft=False):
    bpy.ops.wm.read_factory_settings(use_empty=True)
    pieces = choose_pieces()
    spread.spread_out(pieces, [.98 * length for length in TABLE], random.Random(3), roundness=20, gap=.7)
    places = [piece.object.matrix_world.copy() for piece in pieces]
    for output_file in map(Path, output_files):
        if output_file.stem == 'blurred':
            film.save(np.asarray(blurred(Image.open(output_file.with_stem('good')))) / 255, output_file, 86)
            continue
        stage.remove_all_except(piece.object for piece in pieces)
        for piece, place in zip(pieces, places):
            piece.object.matrix_world = place
        RULES[output_file.stem](pieces)
        bpy.context.view_layer.update()
        light, _ = film.render_light(WIDTH, HEIGHT, 8 if draft else 16)
        film.save(film.to_srgb(film.compress_highlights(light[..., :3] * 1.25, .78)), output_file, 86)


if __name__ == '__main__':
    arguments = sys.argv[sys.argv.index('--') + 1:]
    main([word for word in arguments if word != '--draft'], draft='--draft' in arguments)
