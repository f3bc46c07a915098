"""Photos to learn from, with their truth:  python3 scenes.py FIRST_SEED LAST_SEED

Bricks fall on a table of any kind, in any light, and a phone takes a picture: SEED.jpg, with a row a piece in SEED.npy (see `truth`). About 4 s each and core."""
import ctypes, math, os, sys, time
from collections import Counter
from pathlib import Path
import cv2, numpy as np
from scipy.ndimage import find_objects
sys.dont_write_bytecode = True
sys.path.insert(0, str(Path(__file__).resolve().parents[1] / 'studio'))
import parts as studio

WORK = Path(os.environ.get('RECOGNITION_WORK', '/tmp/recognition'))
PARTS, COLOURS = list(studio.parts), list(studio.colours)
COMMON = {'Bricks': 6, 'Plates': 4, 'Tiles': 3, 'Slopes': 3, 'Round': 3, 'Curved Slopes': 2, 'Arches': 2, 'Windows and Doors': 1}
EVERYDAY = ['White', 'Black', 'Light Bluish Gray', 'Dark Bluish Gray', 'Red', 'Orange', 'Yellow', 'Lime', 'Green', 'Blue', 'Medium Azure', 'Bright Pink', 'Tan', 'Reddish Brown', 'Dark Purple', 'Trans-Light Blue', 'Trans-Red', 'Dark Red', 'Dark Blue', 'Trans-Clear']
PATTERNS = ['plain', 'planks', 'weave', 'marble', 'checks', 'carpet', 'dots', 'stripes', 'print']
OFTEN = [.27, .3, .12, .06, .05, .08, .04, .04, .04]


def linear(colour):
    channels = np.array([int(colour[i:i + 2], 16) / 255 for i in (1, 3, 5)])
    return np.where(channels <= .04045, channels / 12.92, ((channels + .055) / 1.055) ** 2.4)


LINEAR = np.array([linear(studio.colours[name]['hex']) for name in COLOURS], 'f')
HEIGHT, WIDTH = 1600, 1200
CLEAR = np.array([name.startswith('Trans') for name in COLOURS])


def pointer(array):
    return array.ctypes.data_as(ctypes.c_void_p)


class Studio:
    """The parts' shapes and the compiled code that drops and photographs them."""

    def __init__(self):
        self.code, meshes = ctypes.CDLL(str(WORK / 'scene.so')), np.load(WORK / 'meshes.npz')
        rays = np.random.default_rng(5).normal(size=(400, 3))
        self.hulls = []
        for number in PARTS:
            corners = meshes[f'{number} corners']
            points = corners.reshape(-1, 3)
            middle = (points.max(0) + points.min(0)) / 2
            corners, points = np.ascontiguousarray(corners - middle, 'f'), points - middle
            hull = np.ascontiguousarray(points[np.unique((points @ rays.T).argmax(0))], 'f')
            self.hulls.append(hull)
            normals, rubber = np.ascontiguousarray(meshes[f'{number} normals']), meshes[f'{number} rubber']
            self.code.add_part(pointer(corners), pointer(normals), pointer(rubber), len(corners), pointer(hull), len(hull))
        self.sizes = np.array([np.ptp(hull, 0) for hull in self.hulls])

    def choose(self, rng, count):
        """Common parts more often, as in a child's box."""
        rows = list(studio.parts.values())
        often = Counter(row['category'] for row in rows)
        weight = np.array([COMMON.get(row['category'], 1) / often[row['category']] ** .5 for row in rows]) + rng.choice([.1, .4, 1.5])
        if rng.random() < .8: weight *= [max(row['width'], row['depth']) <= 8 and row['width'] * row['depth'] <= 24 and row['height'] <= 9 for row in rows]
        return rng.choice(len(rows), count, p=weight / weight.sum()).astype('i')

    def drop(self, rng, chosen):
        """Lets the pieces fall, mostly apart and on their feet, and tells where they lie."""
        size = self.sizes[chosen]
        reach = np.linalg.norm(size, axis=1) / 2
        radius = .56 * np.sqrt(size[:, 0] * size[:, 1]) + .12 * reach
        room = (size[:, 0] * size[:, 1] + 1.5).sum() / rng.uniform(.35, .65)
        across, along = math.sqrt(room * .75), math.sqrt(room / .75)
        start, spots, heights, done = np.zeros((len(chosen), 7), 'f'), np.zeros((len(chosen), 2)), np.zeros(len(chosen)), []
        heaped = rng.choice([.02, .08, .25])
        for i in np.argsort(-reach):
            tried = rng.uniform(-.5, .5, (1 if rng.random() < heaped else 60, 2)) * (across, along)
            height = reach[i] + .3
            spot = tried[0]
            if done:
                away = np.linalg.norm(tried[:, None] - spots[done], axis=2) - radius[done] - radius[i]
                free = away.min(1)
                spot = tried[(free > .35).argmax() if (free > .35).any() else free.argmax()]
                near, touch = np.linalg.norm(spots[done] - spot, axis=1), reach[done] + reach[i]
                height = max(height, (heights[done] + np.sqrt(np.maximum(touch ** 2 - near ** 2, 0)) + .1)[near < touch].max(initial=0))
            spots[i], heights[i] = spot, height
            done.append(i)
            lean = rng.choice([0, math.pi, math.pi / 2], p=[.76, .14, .1])
            start[i] = *spot, height, *quaternion(lean + rng.normal(0, .35), rng.normal(0, .35), rng.uniform(0, math.tau))
        rest = np.empty((len(chosen), 3, 4), 'f')
        self.code.drop(len(chosen), pointer(chosen), pointer(start), pointer(rest))
        return rest


def quaternion(x, y, z):
    (a, d), (b, e), (c, f) = [(math.cos(v / 2), math.sin(v / 2)) for v in (x, y, z)]
    return d * b * c - a * e * f, a * e * c + d * b * f, a * b * f - d * e * c, a * b * c + d * e * f


def aim(rng, points, height, width):
    """A phone held over the pile: its place, its axes and its focus in pixels."""
    tilt = math.radians(rng.uniform(0, 10) if rng.random() < .8 else rng.uniform(10, 28))
    way, roll = rng.uniform(0, math.tau), rng.normal(0, .12)
    back = np.array([math.sin(tilt) * math.cos(way), math.sin(tilt) * math.sin(way), math.cos(tilt)])
    right = np.cross([-math.sin(roll), math.cos(roll), 0], back)
    right /= np.linalg.norm(right)
    up = np.cross(back, right)
    focus = height / 2 * rng.uniform(36, 56) / 18
    middle, distance = (points.max(0) + points.min(0)) / 2 * (1, 1, 0), 100.0
    for _ in range(12):
        seen = (points - middle - back * distance) @ np.stack([right, up, back], 1)
        distance *= max(abs(seen[:, 0] / seen[:, 2]).max() / width, abs(seen[:, 1] / seen[:, 2]).max() / height) * 2 * focus
    eye = middle + back * distance * rng.uniform(.85, 1.15)
    return eye, right, up, back, focus


def table(rng):
    """Pattern, turn, size, strength and three colours."""
    pattern, kind = rng.choice(PATTERNS, p=OFTEN), rng.choice(['pale', 'wood', 'dark', 'grey', 'any'], p=[.3, .3, .12, .13, .15])
    if pattern == 'planks' and rng.random() < .8: kind = 'wood'
    if kind == 'pale': colour = rng.uniform(.5, .9) * rng.uniform(.93, 1.05, 3)
    elif kind == 'wood': colour = np.array([1, .66, .38]) ** rng.uniform(.4, 1.3) * rng.uniform(.12, .8)
    elif kind == 'dark': colour = np.array([1, .8, .65]) ** rng.uniform(0, 1.5) * rng.uniform(.01, .08)
    elif kind == 'grey': colour = rng.uniform(.08, .5) * rng.uniform(.93, 1.07, 3)
    else: colour = rng.uniform(.03, .7, 3)
    spread = rng.uniform(0, .12) if pattern == 'plain' else rng.uniform(.05, .5)
    other = np.clip(colour * (1 + spread), 0, .92)
    if pattern in ('checks', 'dots', 'stripes') and rng.random() < .6: other = rng.uniform(.05, .8, 3)
    if pattern == 'print': colour, other = rng.uniform(.02, .2) * np.ones(3), rng.uniform(.6, .9) * rng.uniform(.9, 1.03, 3)
    low = colour * (1 - spread)
    return [PATTERNS.index(pattern), rng.uniform(0, math.tau), math.exp(rng.normal(0, .35)), rng.uniform(.5, 1.3), *low, *((colour + other) / 2 if pattern == 'print' else colour), *other]


def light(rng, high):
    """Sky, horizon, and one or two windows or lamps."""
    warm = np.array([1, rng.uniform(.74, .92), rng.uniform(.45, .8)]) if rng.random() < .4 else rng.uniform(.95, 1.05, 3) * (rng.uniform(.9, 1), 1, rng.uniform(.95, 1.12))
    lamp = rng.random() < .35  # throws hard, dark shadows, which are easily taken for pieces
    sky = (rng.uniform(.06, .25) if lamp else rng.uniform(.25, .7)) * warm ** rng.uniform(0, 1)
    windows = []
    for strength in (rng.uniform(.5, 1) if lamp else rng.uniform(.3, .8), rng.uniform(.1, .4) if rng.random() < .4 else 0):
        turn, rise, far, size = rng.uniform(0, math.tau), rng.uniform(.5, 2.5), 3 * high, high * (rng.uniform(.04, .4) if lamp else rng.uniform(.1, 1.4))
        way = np.array([math.cos(turn), math.sin(turn), rise])
        way /= np.linalg.norm(way)
        across = np.cross([0, 0, 1], way)
        across /= np.linalg.norm(across)
        windows += [*(way * far), *(across * size), *(np.cross(way, across) * size * rng.uniform(.7, 1.5)), *(strength * warm)]
    return [*sky, *(sky * rng.uniform(.5, .95)), *windows]


def developed(rng, picture):
    """What a phone makes of the light: its exposure, white, contrast, grain, sharpening and JPEG."""
    picture = picture * (rng.uniform(.72, .95) / max(.2, np.percentile(picture, 95)) if rng.random() < .7 else rng.uniform(.9, 1.4))
    height, width = picture.shape[:2]
    if rng.random() < .5:
        x, y = np.meshgrid(np.linspace(-1, 1, width, dtype='f'), np.linspace(-1, 1, height, dtype='f'))
        picture = picture * (1 - rng.uniform(0, .35) * (x ** 2 + y ** 2) / 2 + rng.uniform(-.2, .2) * x + rng.uniform(-.2, .2) * y)[..., None]
    picture = picture * np.array([rng.uniform(.92, 1.08), 1, rng.uniform(.9, 1.1)])
    if rng.random() < .6: picture = cv2.GaussianBlur(picture, (0, 0), rng.uniform(.4, 1.1))
    rough = rng.standard_normal(picture.shape, 'f')
    if rng.random() < .5: rough = cv2.GaussianBlur(rough, (0, 0), .7) * 2
    picture = np.maximum(picture + rough * np.sqrt(np.maximum(picture, .01)) * rng.uniform(0, .02), 0)
    knee = rng.uniform(.65, .85)
    picture = np.where(picture > knee, knee + (1 - knee) * (1 - np.exp(-(picture - knee) / (1 - knee))), picture)
    picture = np.where(picture <= .0031308, picture * 12.92, 1.055 * np.maximum(picture, 1e-6) ** (1 / 2.4) - .055).astype('f')
    grey = picture.mean(-1, keepdims=True)
    picture = grey + (picture - grey) * rng.uniform(.9, 1.2)
    contrast = rng.uniform(0, .35)
    picture = picture * (1 - contrast) + contrast * (3 - 2 * np.clip(picture, 0, 1)) * np.clip(picture, 0, 1) ** 2
    if rng.random() < .4: picture = picture + rng.uniform(.2, 1) * (picture - cv2.GaussianBlur(picture, (0, 0), rng.uniform(.8, 2)))
    return (np.clip(picture, 0, 1) * 255 + .5).astype('u1')


def truth(studio, chosen, colours, rest, shown, whole, camera):
    """A row a piece: part, colour, share that shows, box (4), length, breadth, angle of the length, pixels from stud to stud."""
    eye, right, up, back, focus = camera
    height, width = shown.shape
    rows, counts = [], np.bincount(shown.ravel(), minlength=256)
    for i, number in enumerate(chosen):
        if counts[i + 1] < 12: continue
        seen = (studio.hulls[number] @ rest[i, :, :3].T + rest[i, :, 3] - eye) @ np.stack([right, up, back], 1)
        outline = np.stack([width / 2 - focus * seen[:, 0] / seen[:, 2], height / 2 + focus * seen[:, 1] / seen[:, 2]], 1).astype('f')
        _, (length, breadth), angle = cv2.minAreaRect(outline)
        if length < breadth: length, breadth, angle = breadth, length, angle + 90
        low, high = outline.min(0), outline.max(0)
        inside = np.prod(np.minimum(high, (width, height)) - np.maximum(low, 0)) / np.prod(high - low)
        rows.append([number, colours[i], min(1, counts[i + 1] / max(whole[i], 1)) * inside, 0, 0, 0, 0, length, breadth, math.radians(angle), focus / -seen[:, 2].mean(), i + 1])
    rows = np.array(rows, 'f').reshape(-1, 12)
    places = find_objects(shown)
    for row in rows:
        y, x = places[int(row[11]) - 1]
        row[3:7] = x.start, y.start, x.stop, y.stop
    return rows[:, :11]


def picture(studio, seed):
    rng = np.random.default_rng(seed)
    count, share = [(12, .6), (25, .65), (40, .75), (60, .9), (85, 1), (115, 1)][rng.integers(6)]  # few pieces are large enough in a smaller picture
    height, width = int(HEIGHT * share), int(WIDTH * share)
    chosen = studio.choose(rng, count)
    rest = studio.drop(rng, chosen)
    colours = np.array([COLOURS.index(rng.choice(EVERYDAY)) if rng.random() < .55 else rng.integers(len(COLOURS)) for _ in chosen])
    spots = rest[:, :2, 3]
    apart = np.linalg.norm(spots - np.median(spots, 0), axis=1)
    near = apart <= 2.5 * np.median(apart) + 3
    points = np.concatenate([studio.hulls[n] @ r[:, :3].T + r[:, 3] for n, r, stays in zip(chosen, rest, near) if stays])
    camera = aim(rng, points, height, width)
    eye, right, up, back, focus = camera
    edge = rng.uniform(0, math.tau)
    line = [math.cos(edge), math.sin(edge), rng.uniform(.3, 1) * np.ptp(points, 0)[:2].max() / 2] if rng.random() < .15 else [0, 0, 1]
    setting = np.array([*eye, *right, *up, *back, focus, *table(rng), *table(rng), *line, *light(rng, eye[2]), rng.uniform(.6, 1.2), rng.choice([0, 0, .3, 1])], 'f')
    tint = (LINEAR[colours] * rng.uniform(.92, 1.08, (len(chosen), 1)) * rng.uniform(.97, 1.03, (len(chosen), 3))).astype('f')
    clear = CLEAR[colours].astype('u1')
    seen, shown, whole = np.empty((height, width, 3), 'f'), np.empty((height, width), 'u1'), np.empty(len(chosen), 'i')
    studio.code.photograph(pointer(setting), len(chosen), pointer(chosen), pointer(rest), pointer(tint), pointer(clear), width, height, 2, seed, pointer(seen), pointer(shown), pointer(whole))
    rows = truth(studio, chosen, colours, rest, shown, whole, camera)
    rows[:, [3, 4, 5, 6, 7, 8, 10]] /= share
    return cv2.resize(developed(rng, seen), (WIDTH, HEIGHT), interpolation=cv2.INTER_CUBIC), rows


if __name__ == '__main__':
    cv2.setNumThreads(1)
    here, folder = Studio(), WORK / 'pictures'
    folder.mkdir(exist_ok=True)
    for seed in range(int(sys.argv[1]), int(sys.argv[2])):
        start = time.time()
        seen, rows = picture(here, seed)
        np.save(folder / f'{seed}.npy', rows)
        cv2.imwrite(str(folder / f'{seed}.jpg'), seen[..., ::-1], [1, int(np.random.default_rng(seed).integers(72, 96))])
        print(seed, len(rows), 'pieces', round(time.time() - start, 1), 's', flush=True)
