"""Draws the themes' logos: a brick seen from the front with the name on it.  python3 logos.py"""
import json
from pathlib import Path

from PIL import Image, ImageDraw, ImageFont

ROOT = Path(__file__).resolve().parents[2]
FONT = ROOT / 'node_modules/@fontsource-variable/inter/files/inter-latin-wght-normal.woff2'
COLOURS = {'backyard': '#1F7E3C', 'harbour': '#0A57B8', 'little-town': '#C4170C', 'moon-base': '#4B2F92', 'sky-club': '#078BC9'}
WIDTH, HEIGHT, STUD, SHARP = 480, 150, 22, 4


def logo(name, colour):
    """Drawn larger and made smaller, for smooth edges."""
    size = WIDTH * SHARP, HEIGHT * SHARP
    picture = Image.new('RGBA', size, colour + '00')
    draw = ImageDraw.Draw(picture)
    studs = 5
    for stud in range(studs):
        middle = size[0] * (stud + .5) / studs
        draw.rounded_rectangle((middle - 29 * SHARP, 0, middle + 29 * SHARP, 40 * SHARP), 6 * SHARP, colour)
    draw.rounded_rectangle((0, STUD * SHARP, size[0] - 1, size[1] - 1), 10 * SHARP, colour)
    font = ImageFont.truetype(str(FONT), 68 * SHARP)
    font.set_variation_by_axes([800])
    draw.text((size[0] / 2, (HEIGHT + STUD) / 2 * SHARP), name, 'white', font, 'mm')
    return picture.resize((WIDTH, HEIGHT), Image.LANCZOS)


for theme in json.loads((ROOT / 'server/bricks/data/themes.json').read_text()):
    out = ROOT / 'server/pictures' / theme['logo']
    out.parent.mkdir(exist_ok=True)
    logo(theme['name'], COLOURS[theme['id']]).save(out, 'WEBP', quality=92)
