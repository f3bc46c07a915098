"""Trains a network until a time of day:  python3 train.py finder|scaler|namer WORKERS 14:30 OUT.pt [START.pt]

Learns from all pictures of scenes.py, also from those that come while it runs. The workers share the weights and never wait for each other, so that
a busy machine costs little. OUT.pt holds the average of the last steps' weights."""
import math, os, random, sys, time
import cv2, numpy as np, torch, torch.multiprocessing as mp, torch.nn.functional as F
sys.dont_write_bytecode = True
import networks
from scenes import CLEAR, LINEAR, WORK

KEPT = 40  # of so many pictures one is kept back, to see how well unseen ones are known


def pictures(kept=False):
    """Their paths without ending."""
    found = (WORK / 'pictures').glob('*.npy')
    return [str(path)[:-4] for path in found if '.' not in path.stem and (int(path.stem) % KEPT == 0) == kept]


def read(path, reduced=False):
    picture = cv2.imread(path + '.jpg', cv2.IMREAD_REDUCED_COLOR_2 if reduced else cv2.IMREAD_COLOR)
    return cv2.cvtColor(picture, cv2.COLOR_BGR2RGB), np.load(path + '.npy')


def measure_light(picture, rows):
    """How a white piece would look in this photo: what most of its pieces say, as logarithms of linear light."""
    said = []
    for row in rows:
        colour = int(row[1])
        if CLEAR[colour] or LINEAR[colour].min() < .03 or row[2] < .8: continue
        x, y, near = (row[3] + row[5]) / 2, (row[4] + row[6]) / 2, max(1, min(row[5] - row[3], row[6] - row[4]) / 12)
        patch = picture[max(0, int(y - near)):int(y + near) + 1, max(0, int(x - near)):int(x + near) + 1].reshape(-1, 3)
        if len(patch): said.append(np.log(np.maximum((np.median(patch, 0) / 255) ** 2.2, .002) / LINEAR[colour]))
    return np.median(said, 0).astype('f') if len(said) > 2 else None


GRAIN = torch.randn(6_000_000)  # made once, as making it anew takes as long as learning from it


def grain(x):
    start = random.randrange(len(GRAIN) - x.numel())
    return GRAIN[start:start + x.numel()].view(x.shape)


# ---------------------------------------------------------------- finder

WINDOW = 384  # pixels of the halved photo


def window(path, rng):
    """A part of a photo, in another size and turned, with what the finder should say of it."""
    picture, rows = read(path, True)
    light = measure_light(picture, rows * np.array([1, 1, 1, .5, .5, .5, .5, 1, 1, 1, 1], 'f'))
    if light is None: return None
    rows = rows.copy()
    scale = math.exp(rng.uniform(-.45, .3))
    turns, mirrored = rng.integers(4), rng.random() < .5
    height, width = picture.shape[:2]
    side = int(WINDOW / scale)
    if side > min(height, width): side = min(height, width); scale = WINDOW / side
    top, left = rng.integers(0, height - side + 1), rng.integers(0, width - side + 1)
    x = cv2.resize(picture[top:top + side, left:left + side], (WINDOW, WINDOW), interpolation=cv2.INTER_AREA if scale < 1 else cv2.INTER_LINEAR)
    boxes = (rows[:, 3:7] / 2 - (left, top, left, top)) * scale
    angle = rows[:, 9]
    if mirrored: x, boxes, angle = x[:, ::-1], np.stack([WINDOW - boxes[:, 2], boxes[:, 1], WINDOW - boxes[:, 0], boxes[:, 3]], 1), -angle
    for _ in range(turns): x, boxes, angle = np.rot90(x), np.stack([boxes[:, 1], WINDOW - boxes[:, 2], boxes[:, 3], WINDOW - boxes[:, 0]], 1), angle - math.pi / 2
    cells = WINDOW // 4
    heat, care, at, want = np.zeros((cells, cells), 'f'), np.ones((cells, cells), 'f'), [], []
    for (l, t, r, b), a, share, (length, breadth, pitch) in zip(boxes, angle, rows[:, 2], rows[:, [7, 8, 10]] / 2 * scale):
        cx, cy = (l + r) / 8, (t + b) / 8
        ix, iy = int(cx), int(cy)
        if not (0 <= cx < cells and 0 <= cy < cells): continue
        spread = max(.8, .045 * breadth)
        reach = int(3 * spread + 1)
        y0, y1, x0, x1 = max(0, iy - reach), min(cells, iy + reach + 1), max(0, ix - reach), min(cells, ix + reach + 1)
        yy, xx = np.mgrid[y0:y1, x0:x1]
        bump = np.exp(-((xx - ix) ** 2 + (yy - iy) ** 2) / (2 * spread ** 2))
        if share < .5:
            if share > .15: care[y0:y1, x0:x1] = np.minimum(care[y0:y1, x0:x1], bump < .1)
            continue
        heat[y0:y1, x0:x1] = np.maximum(heat[y0:y1, x0:x1], bump)
        for dy in (-1, 0, 1):
            for dx in (-1, 0, 1):
                if (abs(dx) + abs(dy) > (1 if spread < 1.2 else 2)) or not (0 <= ix + dx < cells and 0 <= iy + dy < cells): continue
                at.append((iy + dy, ix + dx))
                want.append([cx - ix - dx - .5, cy - iy - dy - .5, math.log((r - l) / 32), math.log((b - t) / 32), math.log(length / 32), math.log(breadth / 32), math.log(pitch / 16),
                             math.cos(2 * a), math.sin(2 * a), math.cos(4 * a), math.sin(4 * a), *light])
    return np.ascontiguousarray(x), heat, care, at, want


def finder_batches(rng, count=8):
    known, looked = [], 0
    while True:
        if time.time() - looked > 60: known, looked = pictures(), time.time()
        made = [one for one in (window(known[rng.integers(len(known))], rng) for _ in range(count)) if one and one[3]]
        if not made: continue
        x = torch.from_numpy(np.stack([one[0] for one in made])).permute(0, 3, 1, 2).float() / 255
        x = (x * (1 + .08 * torch.randn(len(made), 1, 1, 1)) * (1 + .03 * torch.randn(len(made), 3, 1, 1))).clamp(0, 1) + torch.randn(len(made), 1, 1, 1).abs() * .015 * grain(x)
        at = torch.tensor([(i, *spot) for i, one in enumerate(made) for spot in one[3]])
        want = torch.tensor([row for one in made for row in one[4]], dtype=torch.float32)
        yield x - .5, torch.from_numpy(np.stack([one[1] for one in made])), torch.from_numpy(np.stack([one[2] for one in made])), at, want


WEIGHTS = torch.tensor([1, 1, 3, 3, 2, 2, 3, 1, 1, 1, 1, .7, .7, .7])


def finder_loss(net, batch):
    x, heat, care, at, want = batch
    with torch.autocast('cpu', dtype=torch.bfloat16): y = net(x.contiguous(memory_format=torch.channels_last))
    y = y.float()
    sure, peak = torch.sigmoid(y[:, 0]).clamp(1e-4, 1 - 1e-4), heat > .999
    missed = -(torch.log(sure) * (1 - sure) ** 2)[peak].sum()
    false = -(torch.log(1 - sure) * sure ** 2 * (1 - heat) ** 4 * care)[~peak].sum()
    off = F.smooth_l1_loss(y[at[:, 0], 1:, at[:, 1], at[:, 2]], want, beta=.1, reduction='none').mean(0)
    heat_loss = (missed + false) / max(1, int(peak.sum()))
    return heat_loss + (off * WEIGHTS).sum(), {'heat': float(heat_loss), 'box': float(off[:4].mean()), 'pitch': float(off[6]), 'angle': float(off[7:11].mean()), 'light': float(off[11:].mean())}


# ---------------------------------------------------------------- scaler and namer

def smaller_and_smaller(picture):
    levels = [picture]
    while min(levels[-1].shape[:2]) > 150: levels.append(cv2.resize(levels[-1], None, fx=.5, fy=.5, interpolation=cv2.INTER_AREA))
    return levels


def cut(levels, x, y, side, angle, pixels, blurred=False):
    """What lies about (x, y), turned by an angle."""
    step, level = side / pixels, 0
    while (step > 1.5 or blurred) and level + 1 < len(levels): step, x, y, level, blurred = step / 2, x / 2, y / 2, level + 1, False
    c, s, half = math.cos(angle) * step, math.sin(angle) * step, (pixels - 1) / 2
    return cv2.warpAffine(levels[level], np.array([[c, -s, x - .5 - c * half + s * half], [s, c, y - .5 - s * half - c * half]]), (pixels, pixels), flags=cv2.INTER_LINEAR | cv2.WARP_INVERSE_MAP, borderMode=cv2.BORDER_REPLICATE)


def seen_pieces(path, rng, net=networks.Namer, exact=False):
    """Each piece as the network may see it, with the errors that finding makes; and part, colour, length, breadth, place (2), light (3)."""
    picture, rows = read(path)
    light = measure_light(picture, rows)
    if light is None: return
    levels, (height, width) = smaller_and_smaller(picture), picture.shape[:2]
    off = (lambda size: 0) if exact else (lambda size: rng.normal(0, size))
    same = math.exp(off(.025))
    found = path + '.found.npy'
    found = np.load(found) if os.path.exists(found) else None
    if found is not None and len(found): light = found[0, 5:]
    for index, row in enumerate(rows):
        if row[2] < .5: continue
        if found is not None and found[index, 0] > 0 and (exact or rng.random() < .7):
            x, y, length, breadth, angle = found[index, :5]
            length, breadth, angle = length * math.exp(off(.02)), breadth * math.exp(off(.02)), angle + off(.02)
        else:
            x, y, length, breadth, angle = (row[3] + row[5]) / 2, (row[4] + row[6]) / 2, row[7] * math.exp(off(.05)), row[8] * math.exp(off(.07)), row[9] + off(.05)
        x, y = x + off(.015) * length, y + off(.015) * length
        if breadth / length > .88: angle += math.pi / 2 * (0 if exact else rng.integers(4))
        elif not exact and rng.random() < .5: angle += math.pi
        pitch, c, s = row[10] * same, math.cos(angle), math.sin(angle)
        across, down = (x - width / 2) / max(width, height), (y - height / 2) / max(width, height)
        side = length * 1.05 + 1.5 * pitch if net is networks.Namer else length * 1.25
        yield cut(levels, x, y, side, angle, net.SIDE, not exact and rng.random() < .15), [row[0], row[1], length / pitch, breadth / pitch, c * across + s * down, c * down - s * across, *light]


def fill(crops, told, count, net, seed):
    """Keeps the store of pieces fresh, in a process of its own. count: pieces in the store, pieces that were learnt from."""
    cv2.setNumThreads(1)
    rng, known, looked, at = np.random.default_rng(seed), [], 0, 0
    while True:
        if time.time() - looked > 60: known, looked = pictures(), time.time()
        for crop, row in seen_pieces(known[rng.integers(len(known))], rng, net):
            place = at if at < len(crops) else rng.integers(len(crops))
            crops[place], told[place] = torch.from_numpy(crop), torch.tensor(row)
            at += 1
            count[0] = min(at, len(crops))
        while at > 30_000 + count[1] / 2: time.sleep(.2)


def piece_batches(rng, store, count=96):
    crops, told, known = store
    while True:
        while known[0] < 3000: time.sleep(1)
        chosen = torch.from_numpy(rng.integers(0, int(known[0]), count))
        known[1] += count
        yield prepared(crops[chosen], told[chosen], True)


def prepared(crops, told, varied=False):
    x, light, told = crops.permute(0, 3, 1, 2).float() / 255, told[:, 6:].clone(), told.clone()
    if varied:
        light += .06 * torch.randn(len(x), 1) + .03 * torch.randn(len(x), 3)
        x = x + torch.rand(len(x), 1, 1, 1) * .03 * grain(x)
    return x * torch.exp(-light / 2.2)[:, :, None, None] - .5, told[:, 2:6], told[:, 0].long(), told[:, 1].long()


def namer_loss(net, batch):
    x, told, part, colour = batch
    with torch.autocast('cpu', dtype=torch.bfloat16): parts, colours = net(x.contiguous(memory_format=torch.channels_last), told)
    parts, colours = parts.float(), colours.float()
    a, b = F.cross_entropy(parts, part, label_smoothing=.05), F.cross_entropy(colours, colour, label_smoothing=.02)
    return a + .5 * b, {'part': float((parts.argmax(1) == part).float().mean()), 'colour': float((colours.argmax(1) == colour).float().mean()), 'loss': float(a)}


def scaler_loss(net, batch):
    x, told = batch[:2]
    at = (torch.log(told[:, :1]) - math.log(.35)) / math.log(40) * (networks.LENGTHS - 1)
    want = torch.softmax(-((torch.arange(networks.LENGTHS) - at) / .8) ** 2 / 2, 1)
    with torch.autocast('cpu', dtype=torch.bfloat16): said = net(x.contiguous(memory_format=torch.channels_last))
    loss = -(torch.log_softmax(said.float(), 1) * want).sum(1).mean()
    return loss, {'loss': float(loss), 'near': float(((said.argmax(1) - want.argmax(1)).abs() < 2).float().mean())}


def test_namer(net, crops, told):
    net.eval()
    with torch.no_grad():
        said = [net(*prepared(c, t)[:2]) for c, t in zip(crops.split(200), told.split(200))]
    parts, colours = [torch.cat(one) for one in zip(*said)]
    top = parts.topk(5).indices == told[:, :1]
    return {'first': round(float(top[:, 0].float().mean()), 3), 'five': round(float(top.any(1).float().mean()), 3), 'colour': round(float((colours.argmax(1) == told[:, 1]).float().mean()), 3)}


# ---------------------------------------------------------------- both

NETS = {'finder': networks.Finder, 'scaler': networks.Scaler, 'namer': networks.Namer}
LOSSES = {'finder': finder_loss, 'scaler': scaler_loss, 'namer': namer_loss}


def worker(index, kind, net, till, out, rate, store):
    torch.set_num_threads(1)
    cv2.setNumThreads(1)
    torch.manual_seed(index)
    rng = np.random.default_rng(index + int(time.time()))
    batches, loss = finder_batches(rng) if kind == 'finder' else piece_batches(rng, store), LOSSES[kind]
    steps, begin, told, mean = 0, time.time(), {}, None
    learner = torch.optim.AdamW(net.parameters(), lr=rate, betas=(.9, .99), weight_decay=.01)
    if index == 0 and kind == 'namer':
        kept = [one for path in pictures(True) for one in seen_pieces(path, rng, exact=True)]
        kept = torch.from_numpy(np.stack([crop for crop, _ in kept])), torch.tensor([row for _, row in kept], dtype=torch.float32)
    for batch in batches:
        if time.time() > till: break
        gone = (time.time() - begin) / (till - begin)
        for group in learner.param_groups: group['lr'] = rate * min(1, steps / 100 + .02) * (.5 + .5 * math.cos(math.pi * min(1, gone))) + 1e-6
        value, figures = loss(net, batch)
        learner.zero_grad()
        value.backward()
        torch.nn.utils.clip_grad_norm_(net.parameters(), 5.0)
        learner.step()
        steps += 1
        if index: continue
        for name, figure in figures.items(): told[name] = told.get(name, figure) * .98 + .02 * figure
        now, keep = net.state_dict(), min(.995, steps / (steps + 10))
        if mean is None: mean = {name: value.clone() for name, value in now.items()}
        for name, value in now.items():
            if value.dtype.is_floating_point: mean[name].mul_(keep).add_(value, alpha=1 - keep)
        if steps % 200 == 0:
            print(time.strftime('%H:%M:%S'), steps, {name: round(figure, 4) for name, figure in told.items()}, flush=True)
            save(mean, out)
        if kind == 'namer' and steps % 1000 == 0:
            copy = networks.Namer()
            copy.load_state_dict(mean)
            print('unseen pieces', len(kept[0]), test_namer(copy, *kept), flush=True)
    if index == 0: save(mean, out)


def save(weights, out):
    torch.save(weights, out + '.new')
    os.replace(out + '.new', out)


if __name__ == '__main__':
    kind, workers, clock, out = sys.argv[1], int(sys.argv[2]), sys.argv[3], sys.argv[4]
    now = time.localtime()
    till = time.mktime(now[:3] + (*map(int, clock.split(':')), 0) + now[6:])
    torch.set_num_threads(1)
    net = NETS[kind]().to(memory_format=torch.channels_last)
    if len(sys.argv) > 5: net.load_state_dict(torch.load(sys.argv[5]))
    net.train()
    net.share_memory()
    store, running = None, []
    if kind != 'finder':
        size, side = 60_000, net.SIDE
        store = torch.zeros(size, side, side, 3, dtype=torch.uint8).share_memory_(), torch.zeros(size, 9).share_memory_(), torch.zeros(2, dtype=torch.long).share_memory_()
        mp.Process(target=fill, args=(*store, NETS[kind], random.randrange(1 << 30)), daemon=True).start()
    rate = float(os.environ.get('RATE', .002))
    running = [mp.Process(target=worker, args=(i, kind, net, till, out, rate, store)) for i in range(workers)]
    for process in running: process.start()
    for process in running: process.join()
