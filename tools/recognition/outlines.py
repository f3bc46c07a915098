"""Lets the finder look at the pictures, so that the namer learns from what it will be given:  python3 outlines.py finder.pt [kept]

For each row of SEED.npy one of SEED.found.npy: x, y, length, breadth, angle (zeros where the piece was not found) and the photo's light (3). Several may
run at once. With `kept` it only measures the finder on the pictures that are kept back."""
import os, random, sys
import cv2, numpy as np, torch
sys.dont_write_bytecode = True
import networks
from train import pictures, read


def find(net, picture, least=.25):
    """As the server does: peaks of the heat, as rows of sure, box (4), length, breadth, angle, pitch. Pixels of the whole photo."""
    height, width = [side & ~3 for side in picture.shape[:2]]
    with torch.no_grad(): y = net(torch.from_numpy(picture[:height, :width]).permute(2, 0, 1)[None].float() / 255 - .5)[0]
    heat = torch.sigmoid(y[0])
    peak = (heat >= least) & (heat == torch.max_pool2d(heat[None, None], 3, 1, 1)[0, 0])
    rows, columns = torch.nonzero(peak, as_tuple=True)
    sure, v = heat[rows, columns].numpy(), y[:, rows, columns].numpy()
    x, y = (columns.numpy() + .5 + v[1]) * 8, (rows.numpy() + .5 + v[2]) * 8
    w, h = 32 * np.exp(v[3]), 32 * np.exp(v[4])
    rough, exact = np.arctan2(v[9], v[8]) / 2, np.arctan2(v[11], v[10]) / 4
    angle = np.where(np.hypot(v[10], v[11]) < .25, rough, exact + np.round((rough - exact) / (np.pi / 2)) * np.pi / 2)
    found = np.stack([sure, x - w, y - h, x + w, y + h, 64 * np.exp(v[5]), 64 * np.exp(v[6]), angle, 32 * np.exp(v[7]), v[12], v[13], v[14]], 1)
    found = found[np.argsort(-found[:, 0])]
    kept = []
    for row in found:
        if not len(kept) or overlaps(row[None, 1:5], np.array(kept)[:, 1:5]).max() <= .6: kept.append(row)
    return np.array(kept).reshape(-1, 12)


def overlaps(a, b):
    low, high = np.maximum(a[:, None, :2], b[None, :, :2]), np.minimum(a[:, None, 2:], b[None, :, 2:])
    shared = np.maximum(high - low, 0).prod(2)
    return shared / ((a[:, 2:] - a[:, :2]).prod(1)[:, None] + (b[:, 2:] - b[:, :2]).prod(1)[None] - shared)


def matches(rows, found):
    """Pairs of a piece and what was found of it, the best fitting first."""
    shared, pairs = overlaps(rows[:, 3:7], found[:, 1:5]), []
    while shared.size and shared.max() >= .5:
        i, j = np.unravel_index(shared.argmax(), shared.shape)
        pairs.append((i, j))
        shared[i], shared[:, j] = 0, 0
    return pairs


if __name__ == '__main__':
    torch.set_num_threads(1)
    cv2.setNumThreads(1)
    net, only = networks.Finder(), len(sys.argv) > 2
    net.load_state_dict(torch.load(sys.argv[1]))
    net.eval()
    there = seen = false = told = 0
    pitches = []
    paths = pictures(True) + ([] if only else pictures())
    random.shuffle(paths)
    for path in paths:
        kept_at = path + '.found.npy'
        if not only and os.path.exists(kept_at) and os.path.getmtime(kept_at) > os.path.getmtime(sys.argv[1]): continue
        picture, rows = read(path, True)
        found = find(net, picture)
        pairs = matches(rows, found)
        there += (rows[:, 2] >= .5).sum()
        seen += sum(rows[i, 2] >= .5 for i, _ in pairs)
        told += len(found)
        false += len(found) - len(pairs)
        if len(found): pitches.append(np.log(np.median(found[:, 8]) / np.median(rows[:, 10])))
        if only or not len(found): continue
        kept = np.zeros((len(rows), 8), 'f')
        kept[:, 5:] = np.median(found[:, 9:], 0)
        for i, j in pairs: kept[i, :5] = (found[j, 1] + found[j, 3]) / 2, (found[j, 2] + found[j, 4]) / 2, *found[j, 5:8]
        np.save(path + '.new.npy', kept)
        os.replace(path + '.new.npy', kept_at)
    print(f'{there} pieces: found {seen / there:.1%}, false {false / told:.1%}, pitch off by {np.abs(pitches).mean():.1%}, typically {np.median(pitches):+.1%}')
