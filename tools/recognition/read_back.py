"""Converts a network of the server back to weights that can be trained further.

export.py has merged the normalisation layers into the weights. `read_back` restores them, with statistics from
some photos of scenes.py."""
import json
import sys

import numpy as np
import torch
import torch.nn as nn
from onnx import load, numpy_helper

sys.dont_write_bytecode = True
import networks
import train
from export import OUTPUT_FOLDER


def read_exported(kind):
    """Returns the exported network, whose normalisation layers don't change their input yet, and the parts that
    the namer knows."""
    graph = load(str(OUTPUT_FOLDER / f'{kind}.onnx')).graph
    exported = {
        tensor.name.replace('net.', '', 1).replace('.kept', '.weight'): numpy_helper.to_array(tensor).copy()
        for tensor in graph.initializer
    }
    parts = json.loads((OUTPUT_FOLDER / 'names.json').read_text())['parts']
    net = networks.Namer(len(parts)) if kind == 'namer' else train.NETWORKS[kind]()
    for name, value in net.state_dict().items():
        if name.endswith(('norm.weight', 'running_var')):
            value.fill_(1)
        elif name.endswith('norm.bias'):
            value.copy_(torch.from_numpy(exported[name.replace('norm', 'conv')]))
        elif not name.endswith(('running_mean', 'num_batches_tracked')):
            value.copy_(torch.from_numpy(exported[name].astype('f')))
    return net.eval(), parts


def calibrate_norm(norm, inputs):
    """Sets the statistics of a normalisation layer to those of `inputs`. Weight and bias are adapted so that
    the output stays the same."""
    mean, var = inputs[0].mean((0, 2, 3)), inputs[0].var((0, 2, 3), unbiased=False)
    norm.bias.data += mean
    norm.weight.data = (var + norm.eps).sqrt()
    norm.running_mean.copy_(mean)
    norm.running_var.copy_(var)


def read_back(kind, path):
    """Writes the weights of an exported network to a file."""
    (net, parts), rng = read_exported(kind), np.random.default_rng(1)
    if kind == 'finder':
        inputs = [next(train.finder_batches(rng, 16))[0]]
    else:
        samples = [
            row for photo in train.photo_paths()[:8] for row in train.piece_samples(photo, rng, type(net))
        ]
        pieces = train.PieceBatch(*(torch.from_numpy(np.stack(each)) for each in zip(*samples)))
        inputs = train.prepare_batch(pieces)[: 2 if kind == 'namer' else 1]
    for module in net.modules():
        if isinstance(module, nn.BatchNorm2d):
            module.register_forward_pre_hook(calibrate_norm)
    with torch.no_grad():
        net(*inputs)
    train.save_weights(net.state_dict(), path, parts)
