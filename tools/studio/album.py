"""Renders what the brick world shows and has no picture of yet.  python3 album.py [--at-once 3] [WORD ...]

With words, all pictures that have one of them in their path are made anew.
"""
import argparse
import json
import os
import re
import subprocess
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

HERE = Path(__file__).resolve().parent
DATA, PICTURES = HERE / '../../server/bricks/data', HERE / '../../server/pictures'

# Whose picture shows which model, on which colour, from which share of its height upwards.
FACES = {
    'bento.blocks': ('penguin', 'BFE3F2', 0),
    'box.of.pip': ('cat-in-a-box', 'B8E4DC', .4),
    'brickwise': ('tulip-windmill', 'BFDDF5', .2),
    'cloud_nine_lena': ('jumbo', 'FCD9BC', 0),
    'crumb.and.stud': ('baker', 'F5CBDE', .4),
    'emre_builds': ('tin-dog', 'FBE3A2', .3),
    'frida.knopf': ('toast-robot', 'F7CBB9', .25),
    'harbour.nan': ('whale-island', 'FDE3B5', 0),
    'hugo.drache': ('dragon', 'C9E7D3', .3),
    'juniper.j': ('cactus', 'F6C9D2', .15),
    'kasia.klocki': ('duck', 'A9D8EE', .2),
    'lea.in.the.garden': ('sunny-side', 'BFE0F5', .5),
    'lotta.klick': ('ice-cream-van', 'C7E9E0', 0),
    'mei.stacks': ('lake-monster', 'FBE3A2', .35),
    'mira.builds': ('little-tug', 'FDE0B0', 0),
    'moss.and.bricks': ('gnome', 'CFE5B8', .2),
    'nils.knips': ('snappy', 'E3D3F3', .45),
    'nordlicht': ('dragon-boat', 'B9DDF0', 0),
    'nuts.and.nora': ('pocket-robot', 'FBD3C0', .35),
    'oskar_99': ('two-tower-castle', 'D6E6BF', .3),
    'otto.klotz': ('nibble', 'F9D5E0', 0),
    'otto_and_dad': ('robot', 'FCD7AA', .25),
    'petit.pave': ('little-toadstool', 'CFE8F0', 0),
    'pit.lane.pia': ('fast-frida', 'C9E2F7', 0),
    'rocket_rosa': ('rocket', 'D9CDF3', .3),
    'russet.brick': ('fox', 'C3E5DE', .1),
    'sofia.ladrillo': ('parrot', 'FBE3A2', .4),
    'studs.and.spuds': ('snail-mail', 'D3E8B8', 0),
    'tall.order': ('giraffe', 'BFE3F2', 0),
    'tante.ilse': ('sock-monster', 'FBE3A2', .15),
    'tilda_turret': ('palace-guard', 'C9DCF5', .2),
    'umzug.uwe': ('moving-day', 'FBD9B5', 0),
}
DECKS = {  # the colour of their cards' backs
    'Farmyard': 'DCEBC6',
    'All Aboard': 'CBE3F5',
    'Big Beasts': 'F6DFC5',
    'Seaside': 'FBEDC2',
    'Building Site': 'DDE1E6',
    'In the Garden': 'CFE9D2',
    'Playroom': 'F8D3DC',
    'Take-Off': 'D3DDF8',
    'Old Castle': 'E6D9CB',
    'High Seas': 'BFE3E6',
    'Best Friends': 'E6D8F3',
    'After the Rain': 'D5E8DE',
    'A Long Walk': 'E9E4B8',
    'At the Zoo': 'F9D9B8',
    'Under Water': 'B9DDF0',
    'Hot Sand': 'F5D3C0',
    'Traffic Jam': 'D9E0EC',
    'Lost Property': 'EBD3E6',
    'In the Attic': 'E3DACB',
    'Once upon a Time': 'D6D3F5',
}

PLAIN = 'Light Bluish Gray'  # parts of the catalogue


def read(name):
    return json.loads((DATA / name).read_text())


def everything():
    """Each picture with the command that makes it; a command may make several."""
    models = [json.loads(file.read_text()) for file in sorted((DATA / 'models').glob('*.json'))]
    decks = read('puzzles.json')['decks']
    puzzles = {puzzle['idea']: deck['name'] for deck in decks for puzzle in deck['puzzles']}
    coloured = {(brick['part'], brick['colour']) for model in models for step in model['steps'] for brick in step}

    for part in read('catalogue.json')['parts']:
        yield f"parts/{part['number']}.webp", ['part', part['number'], PLAIN, '312']
    for number, colour in sorted(coloured):
        if colour != PLAIN:
            yield f"parts/{number}/{re.sub('[^a-z]+', '-', colour.lower())}.webp", ['part', number, colour, '312']
    for model in models:
        # The outline of a puzzle's answer is a hint: nothing may lie around it.
        yield f"ideas/{model['id']}.webp", ['alone' if model['id'] in puzzles else 'cover', model['id'], '1000']
    for made in read('sets.json'):
        half = (len(made['children']) + 1) // 2 if len(made['children']) > 3 else len(made['children'])
        rows = [row for row in (made['children'][:half], made['children'][half:]) if row]
        yield f"ideas/{made['id']}.webp", ['together', '/'.join(map(','.join, rows)), '1000']
    for idea, deck in puzzles.items():
        yield f'puzzles/{idea}.webp', ['card', idea, DECKS[deck], '480']
    for person in read('people.json'):
        model, ground, low = FACES[person['username']]
        yield f"people/{person['username'].replace('.', '-')}.webp", ['face', model, ground, '384', str(low)]
    for avatar in read('avatars.json'):
        # Only what is above this share of the model's height fills the picture.
        yield f"avatars/{avatar['model']}.webp", ['face', avatar['model'], avatar['ground'][1:], '384', str(avatar['from'])]
    yield 'pages/survey.webp', ['face', 'parrot', '1975D6', '480', '0.4']
    yield 'pages/lesson.webp', ['alone', 'pond-swan', '654']  # explains puzzles, so it is none
    for model in sorted(models, key=lambda model: len(model['steps'])):
        if model['id'] in puzzles:
            continue  # who plays finds out how it is put together
        for number in range(1, len(model['steps']) + 1):
            yield f"steps/{model['id']}/{number:02}.webp", ['steps', model['id'], '800']
    for post in read('posts.json'):
        # Everybody stands somewhere else when they take a photo.
        turn = sum(map(ord, post['id'])) % 41 - 20
        yield f"posts/{post['id']}.webp", ['scene', post['idea'], post['id'].rsplit('-', 1)[1], '640', str(turn)]


def command(path, order):
    kind, *rest = order
    out = PICTURES / path
    if kind == 'steps':
        return [kind, *rest, out.parent, str(int(out.stem))]
    if kind in ('face', 'scene'):
        return [kind, *rest[:-1], out, rest[-1]]
    return [kind, *rest, out]


def render(path, order):
    # Without an exit code for it, Blender ends well even when the script does not.
    blender = ['blender', '-b', '-t', '1', '--python-exit-code', '1', '-P', HERE / 'render.py', '--', *command(path, order)]
    done = subprocess.run(blender, stdout=subprocess.PIPE, stderr=subprocess.STDOUT, text=True, env=os.environ | {'OMP_NUM_THREADS': '1'})
    made = done.returncode == 0 and (PICTURES / path).exists()
    said = [line for line in done.stdout.splitlines() if line and not line.startswith('Fra:')]
    print(path if made else '\n'.join([f'{path} was not made:', *said]), flush=True)
    return made


def main():
    asked = argparse.ArgumentParser(description=__doc__)
    asked.add_argument('words', nargs='*')
    asked.add_argument('--at-once', type=int, default=os.cpu_count())
    asked = asked.parse_args()
    wanted = [
        (path, order) for path, order in everything()
        if (any(word in path for word in asked.words) if asked.words else not (PICTURES / path).exists())
    ]
    with ThreadPoolExecutor(asked.at_once) as pool:
        done = list(pool.map(lambda wish: render(*wish), wanted))
    print(f'{sum(done)} of {len(wanted)} pictures made')
    raise SystemExit(not all(done))


if __name__ == '__main__':
    main()
