"""Pins, bushes and connectors."""
import math

from .bricks import brick
from .outlines import axle_hole, circle, repeat
from .shape import PIN_R, PITCH, RIGHT, SIDE_STUD_HEIGHT, STUD_R, Shape, UP, block, cylinder_boxes, half_size, stud_offsets
from .solids import box, cylinder, prism, revolve


def add_pin(s, axis, start, end):
    """Adds a hollow pin along an axis through the origin, with a rim and a slot at its end."""
    # The circles have few corners, because rounding the slot's edges fails if one lies close to it.
    sign = 1 if end > start else -1
    s.add_bar('pin', *[tuple(t if name == axis else 0 for name in 'xyz') for t in (start, end)])
    s.solids.append(prism(circle(0, 0, 2.6, n=24), axis, *sorted((end - sign * .8, end))))
    s.cuts.append(prism(circle(0, 0, 1.6, n=16), axis, *sorted((start, end + sign))))
    s.cuts.append(prism([(-9, -.4), (9, -.4), (9, .4), (-9, .4)], axis, *sorted((end - sign * 3.3, end + sign))))


def add_ridges(s, spans):
    """Adds four ridges for friction to a pin along x, at each of the spans."""
    s.uncarved += [cylinder(y, z, .4, *ends, 'x') for ends in spans for y in (-1.5, 1.5) for z in (-1.5, 1.5)]


def add_stud_end(s, x):
    """Ends a pin or axle along x with a collar and an open stud."""
    s.solids.append(cylinder(0, 0, 3.2, x - 2.4, x - 1.6, 'x'))
    s.add_stud(x - 1.6, 0, 0, RIGHT, hollow=True)


def pin(w, d, h, other_end='pin'):
    """A pin along x, with the origin in its middle. `other_end`: "pin", or "axle" if one half is an axle."""
    s, x = Shape(), w * PITCH / 2
    s.solids.append(prism(circle(0, 0, 3.2, n=24), 'x', -.8, .8 if other_end == 'pin' else 0))
    add_pin(s, 'x', -.8, -x)
    ridges = [(-7.2, -5.2), (-2.8, -.7)]  # for friction
    if other_end == 'pin':
        add_pin(s, 'x', -.9, x)
        s.cuts.append(box(-3.7, 3.7, -.4, .4, -9, 9))
        ridges += [(-b, -a) for a, b in ridges]
    else:
        s.add_bar('axle', (-.4, 0, 0), (x, 0, 0))
    add_ridges(s, ridges)
    return s


def half_pin(w, d, h, other_end='open'):
    """A short pin along x with a stud on its right end. `other_end`: "open", or "bar" if a bar follows."""
    s, x = Shape(), w * PITCH / 2
    if other_end == 'bar':
        s.add_bar('pin', (x - 9.6, 0, 0), (x - 1.6, 0, 0))
        s.add_bar('bar', (-x, 0, 0), (x - 9.5, 0, 0))
        s.solids.append(cylinder(0, 0, 2.6, x - 9.6, x - 8.8, 'x'))
        s.cuts.append(box(x - 13, x - 6.3, -9, 9, -.4, .4))
    else:
        add_pin(s, 'x', x - 1.6, -x)
    add_stud_end(s, x)
    return s


def long_pin(w, d, h, kind='smooth'):
    """A pin along x with a collar next to its short end. `kind`: "smooth"; "rough" if ridges give it friction;
    "bush" or "axle" if the short end is one."""
    s, x = Shape(), w * PITCH / 2
    side = 1 if w < 2 or kind == 'axle' else -1  # where the short end is
    collar = side * (x - (4.2 if w < 2 else PITCH))
    is_pin = kind in ('smooth', 'rough')  # on both sides
    add_pin(s, 'x', collar - (.8 if kind == 'axle' else 0), -side * x)
    s.solids.append(prism(circle(0, 0, 3.2, n=24), 'x', *sorted((collar - side * .8, collar + (side * .8 if is_pin else 0)))))
    slots = [(-7.7, -.7), (.7, 7.7)]
    if kind == 'axle':
        s.add_bar('axle', (collar - .4, 0, 0), (x, 0, 0))
        slots = [(-6.3, -1.7)]
    elif kind == 'bush':
        add_bush(s, (collar - 4, 0, 0), 'x')
        slots = [(-10, -6), (-3.2, -.7), (.7, 7.7)]
    else:
        add_pin(s, 'x', collar - side * .1, side * x)
    if kind != 'smooth':
        s.cuts += [box(*ends, -.4, .4, -9, 9) for ends in slots]
        end = collar - .4 if kind == 'axle' else 11.3
        add_ridges(s, [(max(a - 2.7, -11.3), min(a + 2.7, end)) for a in (-12, -4, 4, 12) if a - 2.7 < end])
    return s


def ball_pin(w, d, h):
    """A pin along x with a ball on its left end."""
    s, x, r = Shape(), w * PITCH / 2, 3.2
    ball = revolve([(r * math.sin(math.pi * i / 16), -r * math.cos(math.pi * i / 16)) for i in range(17)], r - x)
    s.uncarved += [ball, cylinder(0, 0, 1.6, 2 * r - x - .8, x - 7.6, 'x')]
    s.solids.append(cylinder(0, 0, 3.2, x - 8, x - 7.2, 'x'))
    add_pin(s, 'x', x - 7.2, x)
    add_ridges(s, [(x - 7.3, x - 5.3), (x - 2.7, x - .7)])
    s.occupied.append((-x, 2 * r - x, -2.2, 2.2, -2.2, 2.2))
    return s


def pin_tile(w, d, h):
    """A tile with a pin on top."""
    s = block(w, d, h)
    s.solids.append(cylinder(0, 0, 3.2, h - .4, h + .8))
    add_pin(s, 'z', h - .1, h + PITCH)
    return s


def side_pin(w, d, h):
    """A brick with a pin on its front."""
    s, z, front = brick(w, d, h), SIDE_STUD_HEIGHT, -PITCH / 2
    end = front - PITCH
    s.add_bar('pin', (0, front, z), (0, end, z))
    s.solids += [cylinder(0, z, 3.2, front - .8, front + 1, 'y'), cylinder(0, z, 2.6, end, end + .8, 'y')]
    s.cuts += [cylinder(0, z, 1.6, end - 1, front, 'y'), box(-.4, .4, end - 1, front - 4.6, -1, h + 1)]
    return s


def bush(w, d, h):
    """A ring for axles that lies flat. Its lower rim fits between four studs."""
    s = Shape()
    s.solids.append(revolve([(0, 0), (3.6, 0), (3.6, 1.2), (2.8, 1.6), (2.8, h - 1.6), (3.6, h - 1.2), (3.6, h), (0, h)], n=24))
    s.cuts += [prism(axle_hole(), 'z', -1, 30), box(-9, 9, -.4, .4, 2, h - 2)]
    s.cuts += [prism(circle(x, y, STUD_R, n=16), 'z', -1, 1.7) for x in (-4, 4) for y in (-4, 4)]
    s.occupied += cylinder_boxes(2.8, 0, h) + cylinder_boxes(3.5, 0, 1.2) + cylinder_boxes(3.5, h - 1.2, h)
    s.holes.append((('axle',), (0, 0, 0), (0, 0, h)))
    return s


def half_bush(w, d, h):
    """A thin ring for axles that lies flat, with a round groove."""
    s, middle = Shape(), h / 2
    groove = [(3.6 - .9 * math.cos(math.pi * i / 8), middle + math.sin(math.pi * i / 8)) for i in range(-4, 5)]
    s.solids.append(revolve([(0, 0), (3.6, 0), *groove, (3.6, h), (0, h)]))
    s.occupied += cylinder_boxes(3.5, 0, h)
    s.add_hole((0, 0, middle), 'z', 'axle', h)
    return s


def add_tube(s, centre, axis, r=3.6, length=PITCH):
    """Adds a cylinder along x or y and occupies its space. `centre`: its middle."""
    i = 'xyz'.index(axis)
    s.solids.append(cylinder(*centre[:i], *centre[i + 1:], r, centre[i] - length / 2, centre[i] + length / 2, axis))
    reach = [length / 2 if name == axis else r * .7 for name in 'xyz']
    s.occupied.append(tuple(v for c, a in zip(centre, reach) for v in (c - a, c + a)))


def add_bush(s, centre, axis, rims=(-1, 1)):
    """Adds a bush along x or y. `rims`: the ends that are thicker."""
    i = 'xyz'.index(axis)
    add_tube(s, centre, axis, 2.8, PITCH - 1)
    s.solids += [cylinder(*centre[:i], *centre[i + 1:], 3.6, *sorted((centre[i] + end * 2.8, centre[i] + end * 4)), axis) for end in rims]
    s.add_hole(centre, axis, 'axle')


def add_axle_tube(s, axis, start, end, z):
    """Adds a tube for an axle with four grooves along its outside."""
    outline = repeat([(3.47, -1.4), (3.47, 1.4), (2.47, 1.76), (1.76, 2.47)], 4)
    s.solids.append(prism([(a, b + z) for a, b in outline], axis, start, end))
    s.occupied.append((start, end, -2.4, 2.4, z - 2.4, z + 2.4) if axis == 'x' else (-2.4, 2.4, start, end, z - 2.4, z + 2.4))


def pin_connector(w, d, h):
    """A tube along x for two pins, with a notch in its middle."""
    s = Shape()
    add_tube(s, (0, 0, h / 2), 'x', h / 2, w * PITCH)
    s.cuts.append(box(-.8, .8, -9, 9, h - 1.9, 9))
    s.add_hole((0, 0, h / 2), 'x', 'pin', w * PITCH)
    return s


def axle_connector(w, d, h):
    """A tube along x that joins two axles. A thin wall in its middle stops them."""
    s, x = Shape(), w * PITCH / 2
    add_axle_tube(s, 'x', -x, x, h / 2)
    for side in (-1, 1):
        s.add_hole((side * (x / 2 + .15), 0, h / 2), 'x', 'axle', x - .3)
    s.cuts.append(cylinder(0, h / 2, 1.1, -1, 1, 'x'))
    return s


def angled_connector(w, d, h):
    """A tube for an axle, which ends at the side of a tube for a pin."""
    s, y, z = Shape(), d * PITCH / 2, h / 2
    pin_y = y - z
    add_axle_tube(s, 'y', -y, pin_y, z)
    add_tube(s, (0, pin_y, z), 'x')
    s.add_hole((0, 4 - y, z), 'y', 'axle')
    s.add_hole((0, pin_y, z), 'x')
    return s


def cross_connector(w, d, h):
    """An upright part with holes for pins along y, and one for an axle along x at its top."""
    s, r, top = Shape(), 3.6, h - 3.6
    last = top - PITCH  # height of the upper hole for pins
    arc = circle(0, last, r, .68, math.pi - 1.36, 12)  # the top of its tube
    shoulder = arc[0][1]
    s.solids.append(prism([(r, shoulder), *arc, (-r, shoulder), *circle(0, r, r, math.pi, math.pi, 20)], 'y', -4, 4))
    s.occupied.append((-r * .7, r * .7, -4, 4, .5, shoulder))
    for side in (-1, 1):
        s.add_box(*sorted((side * arc[0][0], side * r)), -r, r, shoulder - 1, top)
        s.solids += [cylinder(0, top, a, *sorted((side * start, side * end)), 'x') for a, start, end in ((r, arc[0][0], r), (3.2, 3, 4))]
    s.add_box(-3, 3, -.8, .8, last, top)
    add_tube(s, (0, 0, top), 'x', 2.8, 6)
    s.add_hole((0, 0, top), 'x', 'axle')
    for i in range(round(last / PITCH) + 1):
        s.add_hole((0, 0, r + i * PITCH), 'y')
    s.cuts.append(box(-2, 2, -9, 9, top - .4, top + .4))
    return s


def double_bush(w, d, h):
    """Two bushes at right angles that lie flat, the front one along x, with a block between them."""
    s, front, back, z = Shape(), 3.6 - d * PITCH / 2, d * PITCH / 2 - 4, h / 2
    add_bush(s, (0, front, z), 'x')
    add_bush(s, (0, back, z), 'y', (1,))
    start = front + 2.44  # just behind the hole for an axle
    s.uncarved += [box(-3.6, 3.6, -.6, 1.4, z - 2.75, z + 2.75), box(-3, 3, start, 0, z - .8, z + .8)]
    s.uncarved += [box(*sorted((side * 2.9, side * 3.59)), start, 0, z - 2.64, z + 2.64) for side in (-1, 1)]
    s.occupied.append((-3.6, 3.6, start, 1.4, z - 2.75, z + 2.75))
    s.cuts += [box(-2, 2, front - .4, front + .4, -9, 9), box(-.4, .4, back - 2, back + 2, -9, 9)]
    return s


def add_pin_hole(s, axis, a, b, r, start, end):
    """Adds a hole for pins along `axis`, above or below a plate. (a, b): its middle in the plane of the other two
    axes."""
    side = 1 if b > 0 else -1
    wall = prism([*circle(a, b, side * r, 0, math.pi, 20), (a - side * r, 2), (a + side * r, 2)], axis, start, end)
    s.solids.append(wall)
    if side < 0:
        s.cavity_solids.append(wall)
    s.cuts += [cylinder(a, b, hole_r, *ends, axis) for hole_r, *ends in ((STUD_R, start - 1, end + 1), (3.2, start - 1, start + .8), (3.2, end - .8, end + 1))]
    s.holes.append((('pin', 'axle'), *[(t, a, b) if axis == 'x' else (a, t, b) for t in (start, end)]))
    s.occupied += [(start, end, *room) if axis == 'x' else (*room[:2], start, end, *room[2:]) for room in ((a - r, a + r, *sorted((b, 2))), (a - r * .7, a + r * .7, *sorted((b, b + side * r * .7))))]


def hole_on_plate(w, d, h):
    """A plate with a stud on the left and a hole for a pin on the right."""
    s, y, z = block(w, d, h), half_size(d), h + 2.4
    s.add_stud(-4, 0, h)
    add_pin_hole(s, 'y', 4, z, 3.9, -y, y)
    return s


def hole_below_plate(w, d, h):
    """A plate with a hole for a pin below its right half. The hole runs along y, or along x if the plate is two
    studs deep."""
    s, x, y, z = block(w, d, h), half_size(w), half_size(d), -.8
    s.add_top_studs(stud_offsets(w), stud_offsets(d), h, hollow=True)
    s.sockets = [((-4, stud_y, 0), UP, False) for stud_y in stud_offsets(d)]  # studs fit only below the left half
    if d == 1:
        s.cavity_solids = [box(.4, 9, -9, 9, -2, 30), box(-1.6, 9, -.8, .8, -2, 30)]
        add_pin_hole(s, 'y', 4, z, 3.6, -y, y)
    else:
        s.cavity_solids = [cylinder(-4, 0, PIN_R, -2, 30), box(-1.6, -.4, -9, 9, -2, 30)]
        add_pin_hole(s, 'x', 0, z, 3.6, .8, x)
    return s
