"""Heads of figures, and what they hold, wear or sit on."""
import math

from .outlines import circle, quarter_arc, repeat, rounding, slices
from .shape import PLATE, STUD_H, Shape, block, cylinder_boxes, half_size, stud_offsets
from .solids import cylinder, joined, prism, revolve

HEAD_R = 5.2


def head(w, d, h):
    """The head of a figure, with a stud on top."""
    s, r = Shape(), HEAD_R
    chin = [(x, 4 - z) for x, z in quarter_arc(r, 1.2, 2, 1.6)[::-1]]
    s.solids.append(revolve([(0, 0), (3.2, 0), *chin, *quarter_arc(r, h - 1.6, 2, 1.6), (0, h)]))
    s.occupied += cylinder_boxes(3.2, 0, 1.2) + cylinder_boxes(4.2, 1.2, h) + cylinder_boxes(r, 2.4, h - 1.2)
    s.add_stud_hole(h - 1.6)
    s.add_stud(0, 0, h, hollow=True)
    return s


def face(w, d, h):
    """A head with a printed smile that looks to the front."""
    s = head(w, d, h)
    def print_on(x, z, r):
        y = -math.sqrt(HEAD_R ** 2 - x * x)
        return cylinder(x, z, r, y - .1, y + .5, 'y')
    s.black = [print_on(-1.5, 5.3, .5), print_on(1.5, 5.3, .5)]
    s.black += [print_on(1.7 * math.sin(a), 3.9 - 1.1 * math.cos(a), .17) for a in (i / 12 for i in range(-14, 15))]
    return s


def goblet(w, d, h):
    s = Shape()
    foot, cup = quarter_arc(3.6, 1.6, 1.2, 1.6), [(2.8, 8.8), (3.2, 9.2), (half_size(1), h)]
    s.solids.append(revolve([(0, 0), (3.6, 0), *foot, (1.6, 3.2), (1.6, 8.8), *cup, (3.2, h), (3.2, h - 2), (3, h - 2), (2.4, 9.6), (0, 9.6)]))
    s.occupied += cylinder_boxes(3.6, 0, 3.2) + cylinder_boxes(1.6, 3.2, 8.8) + cylinder_boxes(3.2, 8.8, h)
    s.bars.append(('bar', (0, 0, 3.2), (0, 0, 8.8)))
    s.add_stud_hole(STUD_H)
    return s


def horn(w, d, h, kind='round'):
    """A horn on a short bar, which bends backwards. `kind`: "round", or "flat" with sharp edges."""
    s, foot = Shape(), 3.2 if kind == 'round' else 4
    if kind == 'round':
        sizes = [(0, 2), (1.8, 1.82), (3.6, 1.6), (5.4, 1.38), (7.2, 1.13), (9, .86), (9.7, .72), (10.1, .5), (10.4, .1)]  # height above the bar, radius
        rings = [[(x, y + min(z, 9.6) ** 2 / 30, foot + z) for x, y in circle(0, 0, r, n=20)] for z, r in sizes]
    else:
        rings = []
        for z in (2.4, 3, 4, 5, 6.5, 8, 9.5, 11, 12.5, 14, 15, 15.6, 15.9):
            half, front, back = 2.8 * math.exp(.67 - .24 * z), (max(z, 3) - 3) ** 2 * .0565 - 3.8, min(3.8 + max(z - 8.2, 0) * .62, 7.9)
            rings.append([(x, y, foot + z) for x, y in ((0, front), (half, (front + back) / 2), (0, back), (-half, (front + back) / 2))])
        s.solids.append(prism(repeat([(2.6, -.9), (2.9, 0), (2.6, .9), (.6, 3.7), (0, 4), (-.6, 3.7)], 2), 'z', foot, foot + 2.8))
        s.occupied.append((-2, 2, -2.4, 2.4, foot, foot + 2.8))
    (s.solids if kind == 'round' else s.uncarved).append(joined(rings))
    s.add_bar('bar', (0, 0, 0), (0, 0, foot + .4))
    for low, high in zip(rings, rings[1:]):
        half, y = max(p[0] for p in high) * .8, (min(p[1] for p in high) + max(p[1] for p in low)) / 2
        s.occupied.append((-half, half, y - half, y + half, low[0][2], high[0][2]))
    return s


def jewel(w, d, h):
    """A cut stone on a short bar, with sharp edges."""
    s, foot, girdle, start = Shape(), 2.4, h - 1.6, math.pi / 8
    rings = [[(x, y, z) for x, y in circle(0, 0, r, angle, n=8)] for r, z, angle in ((1.6, foot, start), (3.7, girdle - 1.2, start), (4, girdle, 2 * start), (3.7, girdle + .2, start))]
    facets = [face for i in range(8) for j in [(i + 1) % 8] for face in ((j, i, 8 + i, 16 + i, 8 + j), (8 + j, 16 + i, 24 + j, 16 + j), (16 + i, 24 + j, 32, 24 + i))]
    s.uncarved.append((sum(rings, []) + [(0, 0, h)], [*facets, tuple(range(8))]))
    s.smooth_angle = 12
    s.solids.append(cylinder(0, 0, 1.6, 0, foot + .2))
    s.bars.append(('bar', (0, 0, 0), (0, 0, foot)))
    s.occupied += cylinder_boxes(1.6, 0, foot) + cylinder_boxes(2.4, foot + 1, h - .8) + cylinder_boxes(3.6, girdle - 1.2, girdle)
    return s


def seat(w, d, h):
    """A plate with two studs and a high back."""
    s, x, y = block(w, d, PLATE), half_size(w), half_size(d)
    back = [(y - 2, 2), (y, 2), (y, PLATE), (y + .8, 4.4), (y + 1.2, 6.4), (y + 2, h), (y, h), (y, 6.4), (y - .3, 4.9), (y - 1.2, 3.6)]
    s.solids.append(prism(back, 'x', -x, x))
    for a in (-x, 5.6):  # thicker at the sides
        s.solids.append(prism([(4, 3), (y, 3), (y + 1, h - .2), (y, h), *circle(4, 6.4, 3.2, 0, -math.pi / 2, 8)], 'x', a, a + x - 5.6))
    s.occupied += [(-x, x, *area) for area in slices([(y - 1, PLATE), (y, PLATE), (y + 1.2, 6.4), (y + 2, h), (y, h), (y, 6.4)])]
    for side in (-1, 1):
        s.cuts += [prism(rounding(side * x, h, 1.6), 'y', 4, 99), prism([(a, -b) for a, b in rounding(side * x, y, 1.6)], 'z', -1, 9)]
    s.add_top_studs(stud_offsets(w), [-4], PLATE)
    return s
