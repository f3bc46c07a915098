"""Gives back weights that can be trained from a network that the server runs:
python3 read_back.py finder|scaler|namer OUT.pt

export.py has put the norm of each layer into its weights. Here it is taken out again, as some photos of scenes.py
show it to be."""
import sys

import numpy as np
import torch
import torch.nn as nn
from onnx import load, numpy_helper

sys.dont_write_bytecode = True
import train
from export import OUT


def read(kind):
    """The network as it was written: its norms leave everything as it comes."""
    graph = load(str(OUT / f'{kind}.onnx')).graph
    written = {
        tensor.name.replace('net.', '', 1).replace('.kept', '.weight'): numpy_helper.to_array(tensor).copy()
        for tensor in graph.initializer
    }
    net = train.NETS[kind]()
    for name, value in net.state_dict().items():
        if name.endswith(('norm.weight', 'running_var')):
            value.fill_(1)
        elif name.endswith('norm.bias'):
            value.copy_(torch.from_numpy(written[name.replace('norm', 'conv')]))
        elif not name.endswith(('running_mean', 'num_batches_tracked')):
            value.copy_(torch.from_numpy(written[name].astype('f')))
    return net.eval()


def settle(norm, given):
    """Lets a norm know what is usual here. What comes out stays as it is, and does so while the network learns."""
    mean, var = given[0].mean((0, 2, 3)), given[0].var((0, 2, 3), unbiased=False)
    norm.bias.data += mean
    norm.weight.data = (var + norm.eps).sqrt()
    norm.running_mean.copy_(mean)
    norm.running_var.copy_(var)


if __name__ == '__main__':
    kind, out = sys.argv[1:]
    net, rng = read(kind), np.random.default_rng(1)
    if kind == 'finder':
        given = [next(train.finder_batches(rng, 16))[0]]
    else:
        some = [row for path in train.pictures()[:20] for row in train.seen_pieces(path, rng, type(net))]
        seen = train.Seen(*(torch.from_numpy(np.stack(each)) for each in zip(*some)))
        given = train.prepared(seen)[: 2 if kind == 'namer' else 1]
    for part in net.modules():
        if isinstance(part, nn.BatchNorm2d):
            part.register_forward_pre_hook(settle)
    with torch.no_grad():
        net(*given)
    torch.save(net.state_dict(), out)
