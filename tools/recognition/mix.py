"""Finds out whether further training has improved a namer.

python3 mix.py FORMER.pt NEW.pt OUT.pt

Evaluates the former weights, the new ones and mixtures of both on the holdout photos, and writes the best.
NEW.pt must result from training that started with FORMER.pt."""
import sys

import torch

sys.dont_write_bytecode = True
import train

if __name__ == '__main__':
    former, new = map(torch.load, sys.argv[1:3])
    pieces, network, best = train.holdout_pieces(), train.NETWORKS['namer'](), -1
    print(len(pieces.parts), 'pieces')
    for share in (0, 0.25, 0.5, 0.75, 1):
        network.load_state_dict({name: former[name] * (1 - share) + new[name] * share for name in former})
        figures = train.evaluate_namer(network, pieces)
        print(f'{share:.0%} of the new one', figures, flush=True)
        if figures['first'] > best:
            best = figures['first']
            torch.save(network.state_dict(), sys.argv[3])
