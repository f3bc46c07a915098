"""Renders pictures that are part of the app.

blender -b -P intro.py -- COMMAND ...   (see README.md)"""
import math
import random
import sys
from pathlib import Path

sys.path.insert(0, str(Path(__file__).resolve().parent))

import bpy
import numpy as np
from mathutils import Matrix, Vector
from PIL import Image

import film
import materials
import model as models
import parts
import pile
import scenes
import spread
import stage
from render import DEFAULT_VIEW, show_model

ROOT = Path(__file__).resolve().parents[2]
SIMPLE_CATEGORIES = ('Bricks', 'Plates', 'Slopes', 'Round', 'Round Plates', 'Tiles', 'Curved Slopes')


def simple_parts(max_height):
    """Returns small, common parts up to a height in plates."""
    return [part for part in parts.parts.values() if part['category'] in SIMPLE_CATEGORIES and part['height'] <= max_height
            and max(part['width'], part['depth']) <= 6 and part['width'] * part['depth'] <= 12]


def tile(name, size, output_file, draft=False):
    """The finished model with its shadow on a transparent background, for a coloured button of the app."""
    show_model(name, fill=.86)
    film.save(film.on_transparent(*film.render_light(int(size), int(size), 6 if draft else 16, is_transparent=True, bounces=8)), output_file)


POCKETS = {  # colours of the bricks in each pocket
    'yellows': ['Yellow'] * 4 + ['Bright Light Orange'] * 2 + ['Bright Light Yellow', 'Trans-Yellow'],
    'blues': ['Blue'] * 4 + ['Medium Azure'] * 3 + ['Dark Azure', 'Medium Blue', 'Dark Blue', 'Trans-Light Blue'],
    'garden': ['Lime'] * 3 + ['Bright Green'] * 2 + ['Green'] * 3 + ['Bright Pink', 'Sand Green'],
    'reds': ['Red'] * 6 + ['Dark Red', 'Coral', 'Trans-Red'],
}


def pocket(name, width, output_file, draft=False):
    """The bricks of a pocket, spread out on paper."""
    rng = random.Random(6)
    pieces = [pile.Piece(rng.choice(simple_parts(9))['number'], rng.choice(POCKETS[name])) for _ in range(36)]
    spread.spread_out(pieces, (21, 28), rng, roundness=6, gap=1.2)
    pile.add_table_and_light(pile.place_camera(pieces, rng), 'paper')
    linear_image, _ = film.render_light(int(width), int(width) * 4 // 3, 6 if draft else 20)
    film.save(film.to_srgb(film.compress_highlights(linear_image[..., :3] * 1.25, .78)), output_file, 86)


def friends(output_file, draft=False):
    """A robot, a fox and a duck on the floor among loose bricks."""
    rng, direction, elevation = random.Random(11), math.radians(DEFAULT_VIEW['way']), math.radians(34)
    view_direction = Vector((-math.cos(direction), -math.sin(direction), 0))
    right, occupied = Vector((view_direction.y, -view_direction.x, 0)), []
    for name, sideways, distance, rotation in (('toast-robot', .3, 1.5, 4), ('fox', -7.9, 4.4, 26), ('duck', 8.2, 5.2, -40)):
        bricks = [brick for brick, _ in stage.add_model(models.load(name))]
        vertices = stage.vertices_of(bricks)
        x, y, _ = (vertices.max(0) + vertices.min(0)) / 2
        transform = Matrix.Translation(right * sideways + view_direction * distance) @ Matrix.Rotation(math.radians(rotation), 4, 'Z') @ Matrix.Translation((-x, -y, 0))
        for brick in bricks:
            brick.matrix_world = transform @ brick.matrix_world
        occupied.append((sideways, distance, .56 * max((vertices.max(0) - vertices.min(0))[:2])))
    part_rows = [row for row in simple_parts(6) if min(row['width'], row['depth']) >= 1 and 'eye' not in row['number'] and row['number'] != '2412b']
    excluded_colours = ('Trans-Light Blue', 'Trans-Red', 'Black', 'Dark Bluish Gray', 'Light Bluish Gray', 'Reddish Brown')
    colours = [colour for colour in pile.BRIGHT_COLOURS if colour not in excluded_colours]
    for _ in range(16_000):  # enough attempts to fill the floor
        distance = rng.uniform(-25, 17)
        sideways, row = rng.uniform(-1, 1) * (14 + max(0, distance) * .9), rng.choice(part_rows)
        radius = .41 * math.hypot(row['width'], row['depth']) + .35
        if any(math.dist((sideways, distance), position) < radius + other_radius for *position, other_radius in occupied):
            continue
        brick = stage.add_brick(row['number'], rng.choice(colours), Matrix())
        vertices = stage.vertices_of([brick])
        x, y, _ = (vertices.max(0) + vertices.min(0)) / 2
        brick.matrix_world = Matrix.Translation(right * sideways + view_direction * distance) @ Matrix.Rotation(rng.uniform(0, math.tau), 4, 'Z') @ Matrix.Translation((-x, -y, -vertices[:, 2].min()))
        occupied.append((sideways, distance, radius))
    camera = stage.add_camera(62)
    backwards, target = Vector((*(-view_direction.xy * math.cos(elevation)), math.sin(elevation))), view_direction * -2.4 + Vector((0, 0, 2.2))
    camera.rotation_euler, camera.location = backwards.to_track_quat('Z', 'Y').to_euler(), target + backwards * 65
    depth_of_field = camera.data.dof
    depth_of_field.use_dof, depth_of_field.focus_distance, depth_of_field.aperture_fstop = True, 63, .09
    rotation = scenes.camera_rotation(view_direction)
    stage.add_plane('ground', materials.ground('wood'), 900)
    stage.add_plane('wall', materials.plain('wall', '#F1E4D2', 1.0), 900, view_direction * 90, (math.pi / 2, 0, rotation))
    stage.set_sky(.5, '#E9EEF2', '#FFFFFF')
    stage.add_sun((Matrix.Rotation(rotation, 3, 'Z') @ Vector((-.8, -.45, .95))).normalized(), 3.4, 1.8, (1, .93, .82))
    bpy.context.view_layer.update()
    linear_image, _ = film.render_light(*((390, 552) if draft else (960, 1360)), 8 if draft else 32)
    film.save(film.to_srgb(film.compress_highlights(linear_image[..., :3])), output_file, 88)


def smaller(source, width, height, output_file, left='0', top='0', right='1', bottom='1', draft=False):
    """A smaller version of another picture, or of a section of it in fractions of its size."""
    picture = Image.open(ROOT / source).convert('RGB')
    section = [float(edge) * length for edge, length in zip((left, top, right, bottom), picture.size * 2)]
    film.save(np.asarray(picture.resize((int(width), int(height)), Image.LANCZOS, section)) / 255, output_file)


if __name__ == '__main__':
    arguments = sys.argv[sys.argv.index('--') + 1:]
    command, *command_arguments = [word for word in arguments if word != '--draft']
    bpy.ops.wm.read_factory_settings(use_empty=True)
    {f.__name__: f for f in (tile, pocket, friends, smaller)}[command](*command_arguments, draft='--draft' in arguments)
