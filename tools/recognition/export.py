"""Writes the trained networks for the server:  python3 export.py finder.pt scaler.pt namer.pt

The file: the length of its head (4 bytes), the head as JSON, then all weights as half floats."""
import json, struct, sys
from pathlib import Path
import numpy as np, torch
sys.dont_write_bytecode = True
import networks
from scenes import COLOURS, PARTS

OUT = Path(__file__).resolve().parents[2] / 'server/bricks/recognition/weights.bin'
layers, numbers = {}, []


def put(name, weight, bias, size=1, stride=1, relu=1):
    """weight: outputs x rows x columns x inputs. Outputs are filled up to a multiple of eight, which the server works out together."""
    outputs, more = len(weight), -len(weight) % 8
    weight = np.concatenate([weight, np.zeros((more, *weight.shape[1:]), 'f')])
    layers[name] = {'at': sum(map(len, numbers)), 'in': weight.shape[-1], 'out': outputs + more, 'k': size, 'stride': stride, 'relu': relu}
    numbers.extend([weight.reshape((outputs + more) // 8, 8, -1).transpose(0, 2, 1).ravel(), np.concatenate([bias, np.zeros(more, 'f')])])


def convolutions(name, net):
    """Each with the scale of its norm folded in."""
    for key, made in net.named_modules():
        if not isinstance(made, networks.Conv): continue
        scale = made.norm.weight / torch.sqrt(made.norm.running_var + made.norm.eps)
        weight, bias = made.conv.weight * scale[:, None, None, None], made.norm.bias - made.norm.running_mean * scale
        put(f'{name}.{key}', weight.numpy().transpose(0, 2, 3, 1), bias.numpy(), made.conv.kernel_size[0], made.conv.stride[0])


def rows(weight):
    return weight.numpy()[:, None, None]


def by_place(weight, channels, places):
    """From all places of one channel after another to all channels of one place after another."""
    return weight.reshape(len(weight), channels, places).transpose(1, 2).reshape(len(weight), -1)


with torch.no_grad():
    finder, scaler, namer = networks.Finder(), networks.Scaler(), networks.Namer()
    for name, net, path in zip(('finder', 'scaler', 'namer'), (finder, scaler, namer), sys.argv[1:]):
        net.load_state_dict(torch.load(path))
        convolutions(name, net)
    put('finder.out', finder.out.weight.numpy().transpose(0, 2, 3, 1), finder.out.bias.numpy(), relu=0)
    put('scaler.full', rows(by_place(scaler.full.weight, 32, 36)), scaler.full.bias.numpy())
    put('scaler.out', rows(scaler.out.weight), scaler.out.bias.numpy(), relu=0)
    known, tint = namer.known.weight, namer.tint.weight
    put('namer.known', rows(torch.cat([by_place(known[:, :2400], 96, 25), known[:, 2400:]], 1)), namer.known.bias.numpy())
    put('namer.part', rows(namer.part.weight), namer.part.bias.numpy(), relu=0)
    put('namer.tint', rows(torch.cat([by_place(tint[:, :300], 3, 100), tint[:, 300:]], 1)), namer.tint.bias.numpy())
    put('namer.colour', rows(namer.colour.weight), namer.colour.bias.numpy(), relu=0)
head = json.dumps({'layers': layers, 'parts': PARTS, 'colours': COLOURS}, separators=(',', ':')).encode()
OUT.write_bytes(struct.pack('<I', len(head)) + head + np.concatenate(numbers).astype('<f2').tobytes())
print(f'{OUT.stat().st_size / 1e6:.1f} MB')
