"""Renders photos and trains a network with them until a given time of day.

python3 learn.py finder|scaler|namer 14:30 [CORES]

Continues with the photos and weights of earlier sessions, or with the server's network if there are none.
KIND.pt gets the latest weights, and KIND.best.pt those that are best on the holdout photos."""
import os

os.environ |= {'OMP_NUM_THREADS': '1', 'OPENBLAS_NUM_THREADS': '1'}  # each process uses one core
import shutil
import subprocess
import sys
import time
from pathlib import Path

import torch

sys.dont_write_bytecode = True
import outlines
import read_back
import scenes
import train
from scenes import WORK, start_processes

EVALUATION_INTERVAL = 600  # seconds


def latest_path(kind):
    return WORK / f'{kind}.pt'


def best_path(kind):
    return WORK / f'{kind}.best.pt'


class Evaluator:
    """Compares weights on the holdout photos and keeps the best."""

    def __init__(self, kind):
        self.kind, self.best_score = kind, -1
        if kind == 'finder':
            paths = train.photo_paths(is_holdout=True)
            self.data = [train.read_photo(path, half_size=True) for path in paths]
        else:
            self.data = train.holdout_pieces(getattr(train.networks, kind.title()))

    def evaluate(self, path):
        network = train.load_network(self.kind, path).eval()
        if self.kind == 'finder':
            figures = outlines.evaluate_finder(network, self.data)
            score = figures['found'] - figures['false']
        else:
            figures = getattr(train, f'evaluate_{self.kind}')(network, self.data)
            score = next(iter(figures.values()))
        percentages = ', '.join(f'{name} {figure:.1%}' for name, figure in figures.items())
        print(time.strftime('%H:%M:%S'), path.name, 'on holdout photos:', percentages, flush=True)
        if score > self.best_score:
            self.best_score = score
            if path != best_path(self.kind):
                train.save_weights(network.state_dict(), best_path(self.kind))


def wait_until(is_ready, end_time, task):
    print(task, flush=True)
    while not is_ready():
        if time.time() > end_time:
            sys.exit('This took all the time. Continue later.')
        time.sleep(2)


def start_rendering(end_time, cores):
    """Renders photos beside the training, and waits until the first ones are there."""
    subprocess.run(['make', 'ready'], cwd=Path(__file__).parent, check=True)
    scenes.PICTURES.mkdir(exist_ok=True)
    start_processes(scenes.render_photos, scenes.Simulator(), end_time, count=cores)
    wait_until(
        lambda: len(train.photo_paths(is_holdout=True)) == scenes.HOLDOUT_COUNT
        and len(train.photo_paths()) >= 50,
        end_time,
        f'Rendering {scenes.HOLDOUT_COUNT} holdout photos and the first training photos',
    )


def start_outlining(end_time, cores):
    """Runs the finder on all photos, and waits until the holdout photos are done."""
    start_processes(outlines.write_outlines, end_time, count=max(1, cores // 4))
    paths = train.photo_paths(is_holdout=True)
    wait_until(
        lambda: all(map(outlines.is_outlined, paths)), end_time, 'Running the finder on the holdout photos'
    )


def start_training(kind, end_time, cores):
    net = train.load_network(kind, latest_path(kind)).train()
    net.share_memory()
    buffer = None
    if kind != 'finder':
        # The small scaler learns faster than a single process can cut out pieces.
        filler_count = max(1, cores // 4 if kind == 'namer' else cores)
        final_time = end_time - (end_time - time.time()) / 5
        buffer = train.PieceBuffer(type(net), final_time, filler_count)
        start_processes(buffer.fill, count=filler_count)
    rate = float(os.environ.get('RATE', 0.001))
    return start_processes(train.train, kind, net, buffer, latest_path(kind), rate, end_time, count=cores)


if __name__ == '__main__':
    kind, (end_time, cores) = sys.argv[1], scenes.parse_arguments(*sys.argv[2:])
    os.nice(19)
    torch.set_num_threads(1)
    start_rendering(end_time, cores)
    for name in ('finder', kind):
        if not best_path(name).exists():
            latest_path(name).unlink(missing_ok=True)
            read_back.read_back(name, best_path(name))
        if not latest_path(name).exists():
            shutil.copy(best_path(name), latest_path(name))
    if kind != 'finder':
        start_outlining(end_time, cores)
    evaluator = Evaluator(kind)
    evaluator.evaluate(best_path(kind))
    workers = start_training(kind, end_time, cores)
    while workers[0].is_alive():
        workers[0].join(EVALUATION_INTERVAL)
        evaluator.evaluate(latest_path(kind))
