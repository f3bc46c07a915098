"""Photos to measure on, made with another renderer, other tables and other light than those to learn from:
blender -b -P measuring_piles.py -- FIRST_SEED LAST_SEED FOLDER

Those in piles/ have the seeds 500 to 507. Never train on these, nor choose between weights by them."""
import io, json, math, random, sys, time
from pathlib import Path
sys.dont_write_bytecode = True
sys.path.insert(0, str(Path(__file__).resolve().parents[1] / 'studio'))
import bpy, numpy as np
from PIL import Image, ImageFilter
import film, materials, parts, pile, stage


def two_tones(a, b, texture, rough=.6, **inputs):
    def ground(n):
        return n.finish(Base_Color=n.ramp(n.add(texture, Vector=n.place(turn=.3), **inputs), (.3, a), (.7, b)), Roughness=rough, Specular=.3)
    return ground


TABLES = {
    'marble': two_tones('#B9B4AE', '#F2F0EC', 'TexNoise', .25, Scale=.12, Detail=9.0, Distortion=2.5),
    'felt': two_tones('#2F5A3C', '#3D7049', 'TexNoise', .95, Scale=14.0, Detail=5.0),
    'blue cloth': two_tones('#39506E', '#55708F', 'TexWave', .95, Scale=2.6, Distortion=1.2, Detail=2.0),
    'squares': two_tones('#D9D2C4', '#B9AE9B', 'TexChecker', .5, Scale=.14),
    'sheet': two_tones('#D4DAE2', '#E3E8EE', 'TexNoise', .9, Scale=.25, Detail=4.0),
    'floor': lambda n: materials.boards(n, '#5E5A55', '#8F8A83', '#ABA69E', .45, 18.0, .7),
    'pine': lambda n: materials.boards(n, '#A9793F', '#D9B078', '#E9CB9B', .4, 9.0, 1.2),
    'card': two_tones('#A07E54', '#AD8B60', 'TexNoise', .9, Scale=9.0, Detail=6.0),
}


def photo(light, rng):
    """A phone's picture: its white, its noise, its JPEG."""
    noise = np.random.default_rng(rng.randrange(1 << 30)).normal(0, 1, light.shape) * np.sqrt(np.maximum(light, .01)) * rng.uniform(.004, .012)
    white = np.array([rng.uniform(.95, 1.06), 1, rng.uniform(.93, 1.08)])
    picture = film.srgb(film.shoulder(np.maximum(light + noise, 0) * white * rng.uniform(.9, 1.4), .78))
    picture = Image.fromarray((np.clip(picture, 0, 1) * 255 + .5).astype(np.uint8))
    if rng.random() < .5: picture = picture.filter(ImageFilter.GaussianBlur(rng.uniform(.3, .9)))
    kept = io.BytesIO(); picture.save(kept, 'JPEG', quality=rng.randint(78, 92)); return kept.getvalue()


def one(seed, folder):
    bpy.ops.wm.read_factory_settings(use_empty=True)
    rng = random.Random(seed)
    colours = list(parts.colours) if seed % 2 else pile.BRIGHT  # every other pile has all 48
    pieces = [pile.Piece(number, rng.choice(colours)) for number, _ in pile.choose(rng.choice([20, 35, 50, 70, 95]), rng)]
    pile.drop(pieces, rng, careful=False)
    table = list(TABLES)[seed % len(TABLES)]
    stage.sheet('ground', TABLES[table](materials.Nodes('ground ' + table)), 1200)
    camera = pile.aim(pieces, rng); high = camera.location.z
    warm = rng.random() < .35
    tint = (1, rng.uniform(.76, .9), rng.uniform(.5, .75)) if warm else (1, rng.uniform(.96, 1), rng.uniform(.9, 1))
    stage.sky(rng.uniform(.3, .65), '#B8BEC6', '#FFFFFF')
    for strength in [rng.uniform(1.2, 2)] + ([rng.uniform(.4, .9)] if rng.random() < .4 else []):
        way, size = rng.uniform(0, math.tau), rng.uniform(.15, 1.2)
        stage.window((math.cos(way), math.sin(way), rng.uniform(.6, 1.8)), 3 * high, (1.3 * high * size, 1.3 * high * size), strength, tint)
    light, shown = film.expose(1200, 1600, 12)
    (folder / f'{seed}.jpg').write_bytes(photo(light[..., :3], rng))
    rows = [{k: row[k] for k in ('part', 'colour', 'box', 'visible')} for row in pile.boxes(pieces, camera, shown)]
    (folder / f'{seed}.json').write_text(json.dumps({'table': table, 'pieces': rows}, separators=(',', ':')))


if __name__ == '__main__':
    first, last, folder = sys.argv[sys.argv.index('--') + 1:]
    folder = Path(folder); folder.mkdir(parents=True, exist_ok=True)
    for seed in range(int(first), int(last)):
        start = time.time(); one(seed, folder); print(seed, round(time.time() - start), 's', flush=True)
