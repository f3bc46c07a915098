"""Pictures of the app's first minutes:  blender -b -P intro.py -- COMMAND ...   (see README.md)"""
import math
import random
import sys
from pathlib import Path

sys.path.insert(0, str(Path(__file__).resolve().parent))

import bpy
from mathutils import Matrix, Vector

import film
import materials
import model as models
import parts
import pile
import scenes
import stage
from render import VIEW

EASY = ('Bricks', 'Plates', 'Slopes', 'Round', 'Tiles', 'Curved Slopes')


def easy(highest):
    """Small parts that everybody knows, at most so high."""
    return [row for row in parts.parts.values() if row['category'] in EASY and row['height'] <= highest
            and max(row['width'], row['depth']) <= 6 and row['width'] * row['depth'] <= 12]


def tile(name, size, out, draft=False):
    """The finished model with its shadow on a clear ground, for a coloured tile."""
    model = models.load(name)
    laid = [made for made, _ in stage.build(model)]
    view = VIEW | model.get('view', {}) | {'fill': .86}
    stage.frame(stage.points(laid), **view)
    stage.studio(view['way'] + 55)
    film.save(film.on_nothing(*film.expose(int(size), int(size), 6 if draft else 16, clear=True, bounces=8)), out)


def yellows(out, draft=False):
    """A pocket of yellow bricks, spread on paper."""
    colours, rng = ['Yellow'] * 4 + ['Bright Light Orange'] * 2 + ['Bright Light Yellow', 'Trans-Yellow'], random.Random(6)
    pieces = [pile.Piece(rng.choice(easy(9))['number'], rng.choice(colours)) for _ in range(36)]
    rng = random.Random(52)
    pile.drop(pieces, rng, careful=True)
    pile.light_up(pile.aim(pieces, rng), 'paper')
    light, _ = film.expose(750, 1000, 6 if draft else 20)
    film.save(film.srgb(film.shoulder(light[..., :3] * 1.25, .78)), out, 86)


def friends(out, draft=False):
    """A robot, a fox and a duck on the floor, among bricks like those that they were built from."""
    rng, way, height = random.Random(11), math.radians(VIEW['way']), math.radians(34)
    away = Vector((-math.cos(way), -math.sin(way), 0))
    right, taken = Vector((away.y, -away.x, 0)), []
    for name, across, far, turn in (('toast-robot', .3, 1.5, 4), ('fox', -7.9, 4.4, 26), ('duck', 8.2, 5.2, -40)):
        laid = [made for made, _ in stage.build(models.load(name))]
        cloud = stage.points(laid)
        x, y, _ = (cloud.max(0) + cloud.min(0)) / 2
        place = Matrix.Translation(right * across + away * far) @ Matrix.Rotation(math.radians(turn), 4, 'Z') @ Matrix.Translation((-x, -y, 0))
        for made in laid:
            made.matrix_world = place @ made.matrix_world
        taken.append((across, far, .56 * max((cloud.max(0) - cloud.min(0))[:2])))
    rows = [row for row in easy(6) if min(row['width'], row['depth']) >= 1 and 'eye' not in row['number'] and row['number'] != '2412b']
    dull = ('Trans-Light Blue', 'Trans-Red', 'Black', 'Dark Bluish Gray', 'Light Bluish Gray', 'Reddish Brown')
    colours = [colour for colour in pile.BRIGHT if colour not in dull]
    for _ in range(16_000):  # until the floor is full
        far = rng.uniform(-25, 17)
        across, row = rng.uniform(-1, 1) * (14 + max(0, far) * .9), rng.choice(rows)
        radius = .41 * math.hypot(row['width'], row['depth']) + .35
        if any(math.dist((across, far), spot) < radius + reach for *spot, reach in taken):
            continue
        made = stage.lay(row['number'], rng.choice(colours), Matrix())
        cloud = stage.points([made])
        x, y, _ = (cloud.max(0) + cloud.min(0)) / 2
        made.matrix_world = Matrix.Translation(right * across + away * far) @ Matrix.Rotation(rng.uniform(0, math.tau), 4, 'Z') @ Matrix.Translation((-x, -y, -cloud[:, 2].min()))
        taken.append((across, far, radius))
    camera = stage.camera(62)
    back, target = Vector((*(-away.xy * math.cos(height)), math.sin(height))), away * -2.4 + Vector((0, 0, 2.2))
    camera.rotation_euler, camera.location = back.to_track_quat('Z', 'Y').to_euler(), target + back * 65
    blur = camera.data.dof
    blur.use_dof, blur.focus_distance, blur.aperture_fstop = True, 63, .09
    turn = scenes.across(away)
    stage.sheet('ground', materials.ground('wood'), 900)
    stage.sheet('wall', materials.plain('wall', '#F1E4D2', 1.0), 900, away * 90, (math.pi / 2, 0, turn))
    stage.sky(.5, '#E9EEF2', '#FFFFFF')
    stage.sun((Matrix.Rotation(turn, 3, 'Z') @ Vector((-.8, -.45, .95))).normalized(), 3.4, 1.8, (1, .93, .82))
    bpy.context.view_layer.update()
    light, _ = film.expose(*((390, 552) if draft else (960, 1360)), 8 if draft else 32)
    film.save(film.srgb(film.shoulder(light[..., :3])), out, 88)


if __name__ == '__main__':
    told = sys.argv[sys.argv.index('--') + 1:]
    command, *rest = [word for word in told if word != '--draft']
    bpy.ops.wm.read_factory_settings(use_empty=True)
    {f.__name__: f for f in (tile, yellows, friends)}[command](*rest, draft='--draft' in told)
