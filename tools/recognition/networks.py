"""The networks. `Finder` sees the photo at half its size and tells where pieces lie; `Scaler` sees one piece and tells how many studs long it
may be; `Namer` sees it turned upright, knows its size in studs, and names it.
server/bricks/recognition runs them: a change here needs the same change there."""
import math
import torch
import torch.nn as nn
import torch.nn.functional as F


class Conv(nn.Module):
    def __init__(self, inputs, outputs, size=3, stride=1):
        super().__init__()
        self.conv, self.norm = nn.Conv2d(inputs, outputs, size, stride, size // 2, bias=False), nn.BatchNorm2d(outputs)

    def forward(self, x):
        return F.relu(self.norm(self.conv(x)))


class Pair(nn.Module):
    """Two layers whose answer is added to what they were given."""

    def __init__(self, channels):
        super().__init__()
        self.a, self.b = Conv(channels, channels), Conv(channels, channels)
        nn.init.constant_(self.b.norm.weight, .3)

    def forward(self, x):
        return x + self.b(self.a(x))


class Finder(nn.Module):
    """For each 4 x 4 pixels: that a piece's middle lies here; its offset (2); the logarithms of width, height, length, breadth and pitch;
    the angle of its length, doubled and fourfold (4); the logarithm of the light (3)."""

    def __init__(self):
        super().__init__()
        self.a, self.b, self.c, self.d = Conv(3, 24, 3, 2), Conv(24, 32, 3, 2), Conv(32, 64, 3, 2), Pair(64)
        self.e, self.f, self.g, self.h = Conv(64, 96, 3, 2), Pair(96), Conv(96, 128, 3, 2), Pair(128)  # sees far enough for long pieces
        self.i, self.j, self.k, self.l, self.m = Conv(128, 96, 1), Conv(96, 64, 1), Conv(64, 64), Conv(64, 32, 1), Conv(32, 48)
        self.out = nn.Conv2d(48, 15, 1)
        nn.init.zeros_(self.out.bias)
        self.out.bias.data[0] = -4

    def forward(self, x):
        def onto(x, y):
            return F.interpolate(x, scale_factor=2.0)[..., :y.shape[2], :y.shape[3]] + y
        fine = self.b(self.a(x))
        middle = self.d(self.c(fine))
        coarse = self.f(self.e(middle))
        far = onto(self.i(self.h(self.g(coarse))), coarse)
        return self.out(self.m(onto(self.l(self.k(onto(self.j(far), middle))), fine)))


LENGTHS = 48  # steps from 0.35 to 14 studs, evenly in the logarithm


class Scaler(nn.Module):
    SIDE = 48  # pixels of the picture that it sees

    def __init__(self):
        super().__init__()
        self.a, self.b, self.c, self.d, self.e, self.f = Conv(3, 24, 3, 2), Conv(24, 32, 3, 2), Conv(32, 48), Conv(48, 64, 3, 2), Conv(64, 64), Conv(64, 32, 1)
        self.full, self.out = nn.Linear(32 * 36, 96), nn.Linear(96, LENGTHS)

    def forward(self, x):
        return self.out(F.relu(self.full(self.f(self.e(self.d(self.c(self.b(self.a(x)))))).flatten(1))))


STEPS = 24


def in_steps(lengths):
    """Lengths in studs as soft steps, which a network reads more easily than a number."""
    at = torch.linspace(-1.2, 2.7, STEPS)
    return torch.exp(-((torch.log(lengths) - at) / .13) ** 2)


class Namer(nn.Module):
    SIDE = 80

    def __init__(self, parts=183, colours=48):
        super().__init__()
        self.a, self.b, self.c, self.d, self.e = Conv(3, 32, 5, 2), Conv(32, 64, 3, 2), Pair(64), Conv(64, 128, 3, 2), Pair(128)
        self.f, self.g, self.h = Conv(128, 192, 3, 2), Pair(192), Conv(192, 96, 1)
        self.known, self.part = nn.Linear(96 * 25 + 2 * STEPS + 2, 384), nn.Linear(384, parts)
        self.tint, self.colour = nn.Linear(300 + 384, 128), nn.Linear(128, colours)

    def forward(self, x, told):
        """told: length and breadth in studs, and the place in the photo (2)."""
        y = self.h(self.g(self.f(self.e(self.d(self.c(self.b(self.a(x))))))))
        told = torch.cat([in_steps(told[:, :1]), in_steps(told[:, 1:2]), told[:, 2:] * 3], 1)
        y = F.relu(self.known(torch.cat([y.flatten(1), told], 1)))
        z = F.relu(self.tint(torch.cat([F.avg_pool2d(x, 8).flatten(1), y], 1)))
        return self.part(F.dropout(y, .15, self.training)), self.colour(z)
