"""Draws the themes' logos in all languages: the front of a brick with the name on it.  python3 logos.py"""
import json
from pathlib import Path

from PIL import Image, ImageDraw, ImageFont

ROOT = Path(__file__).resolve().parents[2]
INTER_FONT = str(ROOT / 'node_modules/@fontsource-variable/inter/files/inter-{}-wght-normal.woff2')
COLOURS = {'backyard': '#1F7E3C', 'harbour': '#0A57B8', 'little-town': '#C4170C', 'moon-base': '#4B2F92', 'sky-club': '#078BC9'}
WIDTH, HEIGHT, STUD, OVERSAMPLING = 480, 150, 22, 4


def font(language, size):
    if language == 'zh':
        return ImageFont.truetype('NotoSansCJK-Bold.ttc', size, index=2)
    font_face = ImageFont.truetype(INTER_FONT.format('cyrillic' if language == 'ru' else 'latin'), size)
    font_face.set_variation_by_axes([800])
    return font_face


def logo(name, language, colour):
    """Draws a logo at four times its size and scales it down, which makes the edges smooth."""
    size = WIDTH * OVERSAMPLING, HEIGHT * OVERSAMPLING
    picture = Image.new('RGBA', size, colour + '00')
    draw = ImageDraw.Draw(picture)
    studs = 5
    for stud in range(studs):
        middle = size[0] * (stud + .5) / studs
        draw.rounded_rectangle((middle - 29 * OVERSAMPLING, 0, middle + 29 * OVERSAMPLING, 40 * OVERSAMPLING), 6 * OVERSAMPLING, colour)
    draw.rounded_rectangle((0, STUD * OVERSAMPLING, size[0] - 1, size[1] - 1), 10 * OVERSAMPLING, colour)
    width = font(language, 68 * OVERSAMPLING).getlength(name)
    letters = font(language, int(68 * OVERSAMPLING * min(1, (WIDTH - 50) * OVERSAMPLING / width)))
    draw.text((size[0] / 2, (HEIGHT + STUD) / 2 * OVERSAMPLING), name, 'white', letters, 'mm')
    return picture.resize((WIDTH, HEIGHT), Image.LANCZOS)


for language in ['en', 'de', 'es', 'fr', 'ru', 'zh']:
    texts = {} if language == 'en' else json.loads((ROOT / f'src/l10n/texts/{language}.json').read_text())
    for theme in json.loads((ROOT / 'server/bricks/data/themes.json').read_text()):
        name = texts.get(theme['name'], theme['name'])
        out = ROOT / f"server/pictures/themes/{theme['id']}-{language}.webp"
        logo(name, language, COLOURS[theme['id']]).save(out, 'WEBP', quality=92)
