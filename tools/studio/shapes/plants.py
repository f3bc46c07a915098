"""Flowers, leaves and trees."""
import math

from .outlines import circle, quarter_arc
from .round_parts import disc_on_foot
from .shape import STUD_R, Shape, TUBE_R, UP, cylinder_boxes
from .solids import cylinder, joined, prism, revolve, strip, tube, turned


def flower(w, d, h, petals='5'):
    """A small round plate with petals around it."""
    s, n = Shape(), int(petals)
    if n == 4:
        s.solids.append(cylinder(0, 0, 3.2, 0, h))
        for x, y in ((1, 0), (0, 1), (-1, 0), (0, -1)):
            s.solids += [strip(0, 0, 3.2 * x, 3.2 * y, 3.2, 2.4, h), cylinder(3.2 * x, 3.2 * y, 1.6, 2.4, h)]
        s.occupied += [(-4.5, 4.5, -1.2, 1.2, 2.4, h), (-1.2, 1.2, -4.5, 4.5, 2.4, h)]
    else:
        s.solids.append(revolve([(0, 0), (3.2, 0), (3.2, 2.4), (3.6, 2.4), (3.6, 2.8), (0, 2.8)]))
        reaches = [4 - .7 * (i % 12 / 6 - 1) ** 6 if i % 12 else 2.8 for i in range(12 * n)]  # with a notch between two petals
        s.solids.append(prism([(r * math.cos(math.tau * i / 12 / n), r * math.sin(math.tau * i / 12 / n)) for i, r in enumerate(reaches)], 'z', 2.4, h))
        s.occupied += cylinder_boxes(3.9, 2.4, h)
    s.occupied += cylinder_boxes(3.2, 0, h)
    s.add_stud_hole(2.4)
    s.cavity.append(cylinder(0, 0, .8, 0, h + 1))
    s.add_stud(0, 0, h, hollow=True)
    return s


def leaf(x, y, direction, length, width, rise):
    """A pointed leaf with a groove along its middle. (x, y): the point it grows from, about 2 mm inside the part;
    `rise`: height of its bend."""
    c, s, rings = math.cos(direction), math.sin(direction), []
    for t in (i / 25 for i in range(5, 25)):
        half, bottom = width / 2 * math.sin(math.pi * t ** 1.12), 1.98 + rise * math.sin(math.pi * max(t - .3, 0) / .9) ** 2
        upper = [(half, .82), (half * .8, 1.06), (.12, 1.1), (0, .9 if .35 < t < .9 else 1.1)]
        outline = [(-half, 0), (half, 0), *upper, *[(-a, b) for a, b in upper[2::-1]]]
        rings.append([(x + length * t * c - a * s, y + length * t * s + a * c, bottom + b) for a, b in outline])
    return joined(rings)


def sprout(w, d, h):
    """A small round plate with three leaves at its front left."""
    s = disc_on_foot(h, r=4)
    s.uncarved += [leaf(0, 1.2, 3.25, 10.8, 6.1, 0), leaf(1.3, .2, 4.57, 11.9, 6.5, .2), leaf(0, .3, 3.93, 12.8, 7.3, 1.55)]
    s.occupied += [(-8, 0, -2, 2, 2.1, h), (-2, 2, -9, 0, 2.1, h), (-8, 0, -8, 0, 2.4, h)]
    s.add_stud_hole(2)
    s.add_open_stud(h)
    return s


def stalk(w, d, h):
    """A stud with three slanted stems, each for a flower. The longest ends at height `h`."""
    s, top = Shape(), 6.4
    s.solids.append(cylinder(0, 0, 3.2, 0, top))
    s.occupied += cylinder_boxes(3.2, 0, top)
    for i in range(3):
        turn, end = 120 * i, h - 4 + 1.6 * (i + .5)
        s.solids.append(turned(prism([(2.6, -.8), *circle(4, 0, .8, -math.pi / 2, math.pi, 12), (2.6, .8)], 'z', 2.4, top), 'z', turn))
        points, faces = revolve([(0, top - .4), (.8, top - .4), *quarter_arc(.8, end - .8, .8, .8)[:-1], (0, end)])
        s.uncarved.append(turned(([(x * 1.1 + 4 + (z - top) / 2, y, z) for x, y, z in points], faces), 'z', turn))
        for z in range(7, int(end), 2):
            distance, angle = 4 + (z - top) / 2, math.radians(turn)
            x, y = distance * math.cos(angle), distance * math.sin(angle)
            s.occupied.append((x - .6, x + .6, y - .6, y + .6, z - 1, z + 1))
    s.add_stud_hole(4.8)
    s.add_stud(0, 0, top)
    return s


def leaves(w, d, h):
    """Flat twigs with studs at their ends. Only the `thick` ones hold studs from below."""
    s = Shape()
    if w == 4:
        s.solids.append(cylinder(12, 0, 4, 2, h))
        thick, thin = [(-12, 0), (12, 0)], [(-4, 8), (4, 8)]
        twigs = [(-12, 0, 12, 0), (-4, 8, 4, 0), (4, 8, 12, 0)]
    else:
        thick, thin = [(-20, 0), (4, 0), (4, 16), (20, 16)], [(-12, 8), (-4, 8), (12, 16), (20, 8)]
        twigs = [(-20, 0, 4, 0), (4, 0, 4, 16), (4, 0, 20, 16), (-12, 8, -4, 0), (-4, 8, 4, 0), (12, 16, 12, 8), (20, 8, 12, 8)]
    def both_sides(points):
        return points + [tuple(-v if i % 2 else v for i, v in enumerate(p)) for p in points if any(p[1::2])]
    s.solids += [strip(*twig, 3.2, 2, h) for twig in both_sides(twigs)]
    for x, y in both_sides(thick):
        s.solids.append(cylinder(x, y, 3.2, 0, h))
        s.cavity.append(cylinder(x, y, STUD_R, -1, 2))
        s.sockets.append(((x, y, 0), UP, False))
        s.occupied += cylinder_boxes(3.2, 0, h, x, y)
    for x, y in both_sides(thin):
        s.solids.append(cylinder(x, y, 2.4, 2, h))
        s.occupied += cylinder_boxes(2.4, 2, h, x, y)
    for x, y in both_sides(thick + thin):
        s.add_stud(x, y, h, hollow=True)
        s.cavity.append(cylinder(x, y, 1.5, 0, h))
    for ax, ay, bx, by in both_sides(twigs):
        for t in (.125, .375, .625, .875):
            x, y = ax + (bx - ax) * t, ay + (by - ay) * t
            s.occupied.append((x - 1.1, x + 1.1, y - 1.1, y + 1.1, 2, h))
    return s


def pine(w, d, h):
    """A conifer: slotted discs on a trunk."""
    s, (discs, lowest) = Shape(), {2: (6, 7.2), 4: (9, 16.8)}[w]
    tip = lowest + 4.8 * discs
    s.solids.append(revolve([(0, 0), (9.6, 0), *quarter_arc(9.6, 1.6, 1.6, 1.6), (4, 3.2), (2.9, 3.7), (2.4, 4.8), (2.1, tip), (2.4, tip), *quarter_arc(2.4, tip + 2.4, 2.3, 1.2), (0, tip + 3.6)]))
    s.occupied += cylinder_boxes(9.6, 0, 3.2) + cylinder_boxes(2.4, 3.2, h)
    for i in range(discs):
        z, r = lowest + 4.8 * i, 1.6 * (discs - i) + 3.2
        s.solids.append(revolve([(0, z), (r, z), (r - .8, z + 2.4), (0, z + 2.4)]))
        s.occupied += cylinder_boxes(r - .8, z, z + 2.4)
    for y, width in ((-12, 2.4), (-6, 2.4), (0, 1.6), (6, 2.4), (12, 2.4)):
        s.cuts += [strip(side * 3.4, y, side * 20, y, width, 6, tip) for side in (-1, 1)]
    s.cavity.append(cylinder(0, 0, 8, -1, 1.6))
    s.cavity_solids.append(tube(0, 0, TUBE_R, STUD_R, -2, 30))
    s.sockets += [((x, y, 0), UP, False) for x, y in ((0, 0), (-4, -4), (-4, 4), (4, -4), (4, 4))]
    return s


def sprig(w, d, h):
    """A stem with two thick leaves."""
    s, fork = Shape(), 9.6
    # Height, left and right edge, half depth of some cross sections. The left leaf includes the stem.
    left = [(0, -1.6, 1.6, 1.6), (10.4, -1.6, 1.6, 1.6), (12, -2.4, .8, 1.75), (13.8, -4.3, -.3, 1.8), (14.6, -5.2, -.9, 1.7), (15, -5.3, -1.8, 1.5), (15.4, -5.1, -2.7, 1), (15.7, -4.6, -3.3, .4)]
    right = [(fork, -1.2, 1.5, 1.4), (12, -.8, 2.1, 1.7), (13.8, -.6, 3.1, 1.8), (14.6, -.6, 3.7, 1.7), (15.4, .5, 4.5, 1.4), (16.2, 2.1, 4.9, 1.1), (16.5, 2.8, 4.6, .9), (h + .1, 3.2, 4.2, .4)]
    middle = [(fork, -1.2, 1.2, 1.4), (12.4, -2, 1.8, 1.6), (14.3, -1.8, .6, 1.5)]
    for sections in (left, right, middle):  # without rounded edges, which would meet badly between the leaves
        (s.solids if sections is left else s.uncarved).append(joined([[((a + b + x * (b - a)) / 2, y * half, z) for x, y in circle(0, 0, 1, n=20)] for z, a, b, half in sections]))
        s.occupied += [(a + .5, b - .5, -half * .7, half * .7, low, high) for (low, *_), (high, a, b, half) in zip(sections, sections[1:]) if b - a > 1.5]
    s.bars.append(('bar', (0, 0, 0), (0, 0, fork)))
    return s
