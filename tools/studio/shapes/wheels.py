"""Wheels, their holders, and propellers."""
import math

from .bricks import brick
from .outlines import circle, cross
from .shape import PITCH, PLATE, ROOF, STUD_R, Shape, WALL, block, cylinder_boxes, half_size, stud_offsets
from .solids import box, cylinder, joined, prism, revolve, revolve_ring, tube, turned


def add_tyre(s, r, inner, tread, h, chamfer, count):
    """Adds a black tyre with two rows of blocks, which alternate. `tread`: their height; `count`: blocks in a
    row."""
    s.black.append(revolve_ring([(inner, 0), (r - tread, 0), (r - tread, h), (inner, h)], n=2 * count))
    side_view = [(r - tread, 0), (r, chamfer), (r, h / 2), (r - tread, h / 2)]
    for i in range(2 * count):
        points, faces = prism([(a, h - z if i % 2 else z) for a, z in side_view], 'y', i, i + 1)
        s.black.append(([(a * math.cos(t * math.pi / count), a * math.sin(t * math.pi / count), z) for a, t, z in points], faces))


def wheel(w, d, h, kind='flat'):
    """A rim with a black tyre that lies flat, with its outer side up. `kind`: "flat" with four spokes, or
    "deep"."""
    s, r = Shape(), w * PITCH / 2
    if kind == 'flat':
        s.solids.append(revolve_ring([(1.6, 0), (4, 0), (4, h), (3.4, h), (2.4, h - 1.2), (2.4, 4), (1.6, 4)], n=24))
        s.uncarved += [cylinder(0, 0, 1.6, h - 1.2, h - .01), prism(cross(3.3, 1.2), 'z', h - 1.2, h)]
        s.cuts.append(prism(cross(2.4, 1.2), 'z', -1, 3))
        add_tyre(s, r, 3.9, 1.6, h, 0, 16)
    else:
        outer_side = [(5.2, h), (4.4, h), (4.4, h - 3.2), (3.2, h - 4), (2.4, h - 4), (2.4, h - 3.2), (0, h - 3.2)]
        inner_side = [(0, 6.8), (3.2, 6.8), (3.2, 5.6), (1.6, 5.6), (1.6, 0), (2.4, 0), (2.4, 1.6), (4.4, 1.6), (4.4, 0), (5.2, 0)]
        s.solids.append(revolve(inner_side + outer_side))
        add_tyre(s, r, 5.1, 1.6, h, .8, 18)
    s.occupied += cylinder_boxes(r * .97, 0, h)
    s.holes.append((('hub',), (0, 0, 0), (0, 0, 4.8)))
    return s


def spoked_wheel(w, d, h):
    """A rim with six double spokes and a tyre, which lies flat with its outer side up."""
    s, r, hub, inner, edge, floor = Shape(), w * PITCH / 2, 4, 7.6, 1.2, h - 2
    profile = [(STUD_R, .8), (3.2, .8), (3.2, 0), (hub, 0), (hub, 5.2), (inner, 5.2), (inner, edge), (8.4, edge), (8.4, h - edge), (inner, h - edge), (inner, floor), (hub, floor), (hub, h), (3.2, h), (3.2, h - .8), (STUD_R, h - .8)]
    s.solids.append(revolve_ring(profile))
    for angle in range(15, 375, 60):
        for a in (-1.55, .55):
            s.solids.append(turned(prism([(3.4, floor - .5), (7.8, floor - .5), (7.8, floor + .1), (4.6, h), (3.4, h)], 'y', a, a + 1), 'z', angle))
    add_tyre(s, r, 8.3, 2, h - 2 * edge, 1.6, 20)
    s.black = [([(a, b, c + edge) for a, b, c in points], faces) for points, faces in s.black]
    s.occupied += cylinder_boxes(r * .97, edge, h - edge) + cylinder_boxes(hub, 0, h)
    s.holes.append((('pin', 'axle'), (0, 0, 0), (0, 0, h)))
    return s


def wheel_holder(w, d, h):
    """A plate with short axles for wheels at its front and back."""
    s, axle_z, collar = brick(w, d, h), 1.2, .8
    for side in (-1, 1):
        y = side * d * PITCH / 2
        s.cavity_solids.append(box(-.8, .8, *sorted((side * 2.8, side * 30)), -2, 30))
        s.uncarved.append(cylinder(0, axle_z, 1.95, *sorted((y - side * .3, y + side * collar)), 'y'))
        s.uncarved.append(prism([(-4.3, y - side * .2), (4.3, y - side * .2), (2.2, y + side * .75), (-2.2, y + side * .75)], 'z', .05, 2.4))
        s.occupied.append((-1.4, 1.4, *sorted((y, y + side * collar)), axle_z - 1.9, axle_z + 1.9))
        s.add_bar('hub', (0, y + side * .4, axle_z), (0, y + side * 5.6, axle_z), 1.58)
        s.cuts.append(box(-.24, .24, *sorted((y + side * 2.4, y + side * 9)), -9, 9))
    return s


def side_wheel_holder(w, d, h):
    """A plate with a low right half, from which a short axle for a wheel points to the right."""
    s, x, y, axle_z = Shape(), half_size(w), half_size(d), 4.4
    s.add_box(-x, x, -y, y, h - PLATE, h)
    s.add_box(0, x, -y, y, 0, h)
    s.cavity = [box(WALL - x, 0, WALL - y, y - WALL, -1, h - ROOF), box(WALL, x - WALL, WALL - y, y - WALL, -1, h - ROOF)]
    s.add_sockets(1, d, h - PLATE, x=-4)
    s.add_sockets(1, d, x=4)
    s.cavity_solids += [box(-1.6, 1, *sorted((side * 3.2, side * 4.8)), h - PLATE, 30) for side in (-1, 1)]
    s.solids.append(prism([(x - .2, -4), (x + .9, -2), (x + .9, 2), (x - .2, 4)], 'z', 2.4, h))
    s.occupied.append((x, x + .9, -2, 2, 2.4, h))
    s.add_bar('hub', (x + .8, 0, axle_z), (x + 5.7, 0, axle_z), 1.55)
    s.solids.append(cylinder(0, axle_z, 1.73, x + 5.3, x + 5.7, 'x'))
    s.cuts.append(box(x + 2.4, x + 9, -.27, .27, 0, 9))
    s.add_top_studs(stud_offsets(w), stud_offsets(d), h)
    return s


def mudguard(w, d, h):
    """A brick behind a round arch for a wheel. The arch reaches down to the table."""
    s, x, y, front, axle_z, brick_z = Shape(), half_size(2), half_size(d), -PITCH, 4.4, 6.4
    def arc(r, at, height=None, bottom=0):
        return [(r, at, bottom), *[(a * r, at, axle_z + b * (height or r)) for a, b in circle(0, 0, 1, 0, math.pi, 24)], (-r, at, bottom)]
    s.solids.append(joined([arc(12.8, front - 3.2), arc(16, front - .8, 14.8), arc(16, front, 14.8)]))
    s.add_box(-x, x, front - .5, y, h - PLATE, h)
    s.add_box(-x, x, 0, y, brick_z, h)
    s.cavity.append(box(WALL - x, x - WALL, WALL, y - WALL, 5, h - ROOF))
    s.add_sockets(2, 1, brick_z, y=4)
    s.cuts += [joined([arc(11.2, at, bottom=-1) for at in (front - 9, 0)]), joined([arc(r, at, bottom=-1) for r, at in ((11.1, front - 2.4), (13.2, front - .8))])]
    for side in (-1, 1):
        s.occupied += [(*sorted((side * 11.4, side * 14)), front - 2, front, 0, 8), (*sorted((side * 8, side * 12)), front - 2, front, 11.5, 14)]
    s.occupied.append((-8, 8, front - 2, front, 15.6, 17))
    s.add_top_studs(stud_offsets(2), stud_offsets(d), h)
    return s


def propeller(w, d, h, blades='3'):
    """A propeller that lies flat, with a hole for a pin in the middle."""
    s, n, length = Shape(), int(blades), w * PITCH / 2
    sections = []  # of an oval, twisted blade that is thicker near the middle
    for angle in (math.pi * i / 24 for i in range(1, 24)):
        r, half_width = length / 2 * (1 - math.cos(angle)), 4 * math.sin(angle)
        thickness = 1 + 27 / r ** 2
        corners = [(-1, -thickness), (1, -thickness), (1, thickness), (-1, thickness)]
        sections.append([(r, side * half_width, min(max(h / 2 + side * .28 * half_width + z, .8), h - .8)) for side, z in corners])
    s.solids += [turned(joined(sections), 'z', 360 * i / n) for i in range(n)]
    s.solids.append(cylinder(0, 0, 3.2, 0, h))
    s.cuts.append(cylinder(0, 0, STUD_R, -1, h + 1))
    s.occupied += cylinder_boxes(3.2, 0, h)
    for i in range(n):
        for r in (6, 11, 16):
            s.occupied += cylinder_boxes(3, h / 2 - 1, h / 2 + 1, r * math.cos(math.tau * i / n), r * math.sin(math.tau * i / n))
    s.holes.append((('pin',), (0, 0, 0), (0, 0, h)))
    return s


def steering_wheel(w, d, h):
    """A stand with a wheel, which faces the back."""
    s, y, middle = block(w, d, PLATE), half_size(d), 13.7
    s.add_box(-4, 4, -y, 1.5 - y, 0, 12.8)
    s.solids.append(prism([(a, b * .6 - 2) for a, b in circle(0, 0, 2.4)], 'z', 3, 12))
    spoke = prism([(2, middle - 2.4), (4.9, middle - .8), (4.9, middle), (2, middle)], 'y', -.6, .6)
    wheel = [cylinder(0, 0, 2.4, middle - 2.4, middle + .2), tube(0, 0, 5.6, 4.8, middle - .8, middle + .8)]
    s.solids += [turned(solid, 'x', -53, (0, 0, middle)) for solid in (*wheel, *(turned(spoke, 'z', angle) for angle in (90, 210, 330)))]
    s.occupied += [(-half_width, half_width, -.6 * a - 1, 1 - .6 * a, middle + .8 * a - 1, middle + .8 * a + 1) for a, half_width in ((-4, 3.5), (-2, 5), (0, 5.5), (2, 5), (4, 3.5))]
    return s


def tread_link(w, d, h):
    """A link of a tread, with its outer side up. Its hooks at the front hold the bar of the next link."""
    s, x, z, r = Shape(), w * PITCH / 2, 2, 2
    front, back = r - d * PITCH / 2, d * PITCH / 2 - r
    s.add_box(-x, x, -3.6, 1.2, 4, h)
    s.cuts += [cylinder(a, -1.2, 1.6, 3, 9) for a in (-8, -4, 0, 4, 8)]
    s.uncarved += [box(*sorted((side * 4, side * (x - .05))), *ys, 2.8, 4.3) for side in (-1, 1) for ys in ((-3.55, -2.4), (0, 1.15))]
    hook = [*circle(front, z, r, math.pi / 2, math.pi * .75, 10), *circle(front - .92, z - .92, .7, math.pi * 1.25, math.pi, 8)]
    hook += [*circle(front, z, .6, math.pi * 1.25, -math.pi * 1.37, 12), (-1.7, 0), (1.2, 0), (1.2, 4.1)]
    s.uncarved += [prism(hook, 'x', *ends) for ends in ((-4, -3), (3, 4))]
    s.uncarved += [prism([(.4, 4.1), (.4, 0), *circle(back, z, r, -math.pi / 2, math.pi, 12)], 'x', *ends) for ends in ((-3, -2.4), (2.4, 3))]
    s.uncarved.append(cylinder(back, z, .6, -4, 4, 'x'))
    s.bars.append(('link', (-4, back, z), (4, back, z)))
    s.holes.append((('link',), (-4, front, z), (4, front, z)))
    return s
