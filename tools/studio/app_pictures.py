"""Makes the pictures of bricks that are part of the app, in src/features. album.py makes those of the server.

python3 app_pictures.py [WORD ...]

Without a WORD, only makes missing pictures, otherwise all whose path contains one of the WORDs."""
import os
import subprocess
import sys
from pathlib import Path

HERE = Path(__file__).resolve().parent
FEATURES = HERE / '../../src/features'
TILES = ('deep-sea-diver', 'dragon-boat', 'fast-frida', 'fox', 'plane', 'snappy', 'sock-monster', 'toast-robot', 'two-tower-castle')
# Path of each picture, and the script with its arguments. OUT stands for the path.
PICTURES = {
    **{f'scanner/how-to/media/{rule}': 'rules.py OUT'
       for rule in ('good', 'blurred', 'dark', 'face-down', 'overlapping', 'patterned', 'slanted')},
    'community/report/parrot': 'render.py cover parrot 264 OUT',
    'onboarding/notifications/build': 'render.py scene toast-robot sill 1080 OUT',
    'onboarding/first-run/pictures/friends': 'intro.py friends OUT',
    'onboarding/first-run/pictures/pile': 'intro.py smaller src/features/scanner/how-to/media/good.webp 360 480 OUT',
    'onboarding/first-run/pictures/bag': 'intro.py smaller src/features/scanner/how-to/media/good.webp 260 338 OUT .25 .25 .75 .74',
    **{f'onboarding/first-run/pictures/{model}': f'intro.py tile {model} 400 OUT' for model in TILES},
    'pockets/intro/media/yellows': 'intro.py pocket yellows 750 OUT',
    'puzzles/media/pile': 'intro.py smaller server/bricks/samples/demo.jpg 900 1200 OUT',
    **{f'puzzles/media/deck-{number}': f'intro.py smaller server/pictures/puzzles/{puzzle}.webp 256 331 OUT'
       for number, puzzle in enumerate(('baby-rocket', 'hippo', 'duckling', 'steam-engine'), 1)},
    **{f'workshop/pictures/{model}': f'render.py alone {model} 240 OUT'
       for model in ('duck', 'fox', 'parrot', 'penguin', 'robot', 'rocket', 'turtle', 'van')},
    **{f'workshop/pictures/pocket-{name}': f'intro.py pocket {name} 240 OUT' for name in ('blues', 'garden', 'reds')},
}


def main(words):
    for name, line in PICTURES.items():
        output_file = (FEATURES / f'{name}.webp').resolve()
        if any(word in name for word in words) if words else not output_file.exists():
            script, *arguments = [str(output_file) if word == 'OUT' else word for word in line.split()]
            # Without --python-exit-code, Blender exits with 0 even if the script fails.
            subprocess.run(['blender', '-b', '-t', os.environ.get('OMP_NUM_THREADS', '0'), '--python-exit-code', '1', '-P', HERE / script, '--', *arguments], check=True, stdout=subprocess.DEVNULL)
            print(name, flush=True)


if __name__ == '__main__':
    main(sys.argv[1:])
