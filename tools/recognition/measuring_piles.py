"""Renders photos to evaluate the networks with.

blender -b -P measuring_piles.py -- FIRST_SEED LAST_SEED FOLDER

Renderer, tables and light differ from those of the training photos. Files in piles/ are named after their
seeds, from 500. Never train with these photos, nor use them to choose between weights."""
import io
import json
import math
import random
import sys
import time
from pathlib import Path

sys.dont_write_bytecode = True
sys.path.insert(0, str(Path(__file__).resolve().parents[1] / 'studio'))
import bpy
import numpy as np
from PIL import Image, ImageFilter

import film
import materials
import parts
import pile
import stage


def two_tones(first_colour, second_colour, texture, roughness=0.6, **inputs):
    def ground(nodes):
        pattern = nodes.add(texture, Vector=nodes.coordinates(rotation=0.3), **inputs)
        colours = nodes.ramp(pattern, (0.3, first_colour), (0.7, second_colour))
        return nodes.finish(Base_Color=colours, Roughness=roughness, Specular=0.3)

    return ground


TABLES = {
    'marble': two_tones('#B9B4AE', '#F2F0EC', 'TexNoise', 0.25, Scale=0.12, Detail=9.0, Distortion=2.5),
    'felt': two_tones('#2F5A3C', '#3D7049', 'TexNoise', 0.95, Scale=14.0, Detail=5.0),
    'blue cloth': two_tones('#39506E', '#55708F', 'TexWave', 0.95, Scale=2.6, Distortion=1.2, Detail=2.0),
    'squares': two_tones('#D9D2C4', '#B9AE9B', 'TexChecker', 0.5, Scale=0.14),
    'sheet': two_tones('#D4DAE2', '#E3E8EE', 'TexNoise', 0.9, Scale=0.25, Detail=4.0),
    'floor': lambda n: materials.boards(n, '#5E5A55', '#8F8A83', '#ABA69E', 0.45, 18.0, 0.7),
    'pine': lambda n: materials.boards(n, '#A9793F', '#D9B078', '#E9CB9B', 0.4, 9.0, 1.2),
    'card': two_tones('#A07E54', '#AD8B60', 'TexNoise', 0.9, Scale=9.0, Detail=6.0),
}


def simulate_phone(linear_image, rng):
    """Returns the JPEG that a phone would make, with white balance errors, noise and blur."""
    noise = np.random.default_rng(rng.randrange(1 << 30)).normal(0, 1, linear_image.shape)
    noise = noise * np.sqrt(np.maximum(linear_image, 0.01)) * rng.uniform(0.004, 0.012)
    white = np.array([rng.uniform(0.95, 1.06), 1, rng.uniform(0.93, 1.08)])
    exposed = np.maximum(linear_image + noise, 0) * white * rng.uniform(0.9, 1.4)
    picture = film.to_srgb(film.compress_highlights(exposed, 0.78))
    picture = Image.fromarray((np.clip(picture, 0, 1) * 255 + 0.5).astype(np.uint8))
    if rng.random() < 0.5:
        picture = picture.filter(ImageFilter.GaussianBlur(rng.uniform(0.3, 0.9)))
    buffer = io.BytesIO()
    picture.save(buffer, 'JPEG', quality=rng.randint(78, 92))
    return buffer.getvalue()


def render_pile(seed, folder):
    bpy.ops.wm.read_factory_settings(use_empty=True)
    rng = random.Random(seed)
    colours = list(parts.colours) if seed % 2 else pile.BRIGHT_COLOURS  # every other pile has all 48 colours
    parts_and_colours = pile.choose_pieces(rng.choice([20, 35, 50, 70, 95]), rng)
    pieces = [pile.Piece(number, rng.choice(colours)) for number, _ in parts_and_colours]
    pile.drop_pieces(pieces, rng, is_spread=False)
    table = list(TABLES)[seed % len(TABLES)]
    stage.add_plane('ground', TABLES[table](materials.Nodes('ground ' + table)), 1200)
    camera = pile.place_camera(pieces, rng)
    camera_height = camera.location.z
    if rng.random() < 0.35:
        tint = 1, rng.uniform(0.76, 0.9), rng.uniform(0.5, 0.75)
    else:
        tint = 1, rng.uniform(0.96, 1), rng.uniform(0.9, 1)
    stage.set_sky(rng.uniform(0.3, 0.65), '#B8BEC6', '#FFFFFF')
    strengths = [rng.uniform(1.2, 2)]
    if rng.random() < 0.4:
        strengths.append(rng.uniform(0.4, 0.9))
    for strength in strengths:
        direction, size = rng.uniform(0, math.tau), 1.3 * camera_height * rng.uniform(0.15, 1.2)
        towards_window = math.cos(direction), math.sin(direction), rng.uniform(0.6, 1.8)
        stage.add_window_light(towards_window, 3 * camera_height, (size, size), strength, tint)
    linear_image, piece_ids = film.render_light(1200, 1600, 12)
    (folder / f'{seed}.jpg').write_bytes(simulate_phone(linear_image[..., :3], rng))
    truth = pile.visible_pieces(pieces, camera, piece_ids)
    rows = [{name: row[name] for name in ('part', 'colour', 'box', 'visible')} for row in truth]
    (folder / f'{seed}.json').write_text(json.dumps({'table': table, 'pieces': rows}, separators=(',', ':')))


if __name__ == '__main__':
    first, last, folder = sys.argv[sys.argv.index('--') + 1 :]
    folder = Path(folder)
    folder.mkdir(parents=True, exist_ok=True)
    for seed in range(int(first), int(last)):
        start = time.time()
        render_pile(seed, folder)
        print(seed, round(time.time() - start), 's', flush=True)
