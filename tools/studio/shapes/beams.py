"""Bricks and beams with holes, axles and gears."""
import math

from .bricks import brick
from .outlines import axle_hole, circle, cross, repeat, rounded_bar
from .pins import add_stud_end
from .shape import PITCH, SIDE_STUD_HEIGHT, STUD_R, Shape, block, cylinder_boxes, stud_offsets, tube_offsets
from .solids import box, cylinder, prism

BEAM_R = 3.6
# The outline of the space between the rims of two holes.
HOLLOW = circle(-4, 0, BEAM_R, -.66, 1.32, 6) + circle(4, 0, BEAM_R, math.pi - .66, 1.32, 6)


def pin_brick(w, d, h, kind='pin'):
    """A brick with hollow studs and holes through its front for pins, or one for an axle."""
    s, hole_z = block(w, d, h), SIDE_STUD_HEIGHT
    s.add_top_studs(stud_offsets(w), [0], h, hollow=True)
    if w == 1:
        s.cavity_solids.append(box(-9, 9, -9, 9, 1.6, 30))
    for x in tube_offsets(w) or [0]:
        if kind == 'axle':  # instead of a pin, four ribs hold the studs below
            s.remove_pins()
            s.cavity_solids += [cylinder(x, hole_z, 3, -9, 9, 'y'), box(x - 3, x + 3, -9, 9, hole_z, 30)]
            s.cavity_solids += [box(*sorted((a * 1.5, a * 2.3)), *sorted((b * 1.4, b * 9)), -2, hole_z) for a in (-1, 1) for b in (-1, 1)]
            s.cuts.append(prism(axle_hole(x, hole_z), 'y', -9, 9))
        else:
            s.cavity_solids += [cylinder(x, hole_z, 3.2, -9, 9, 'y'), box(x - 3.2, x + 3.2, -9, 9, hole_z, 30)]
            s.cuts += [cylinder(x, hole_z, STUD_R, -9, 9, 'y')] + [cylinder(x, hole_z, 3.2, *sorted((e * 3.2, e * 9)), 'y') for e in (-1, 1)]
        s.holes.append(((('axle',) if kind == 'axle' else ('pin', 'axle')), (x, -4, hole_z), (x, 4, hole_z)))
    return s


def stud_pin_brick(w, d, h):
    """A brick with a hole for a pin below each stud."""
    s = block(w, d, h)
    s.remove_pins()
    s.cavity_solids.append(box(-9, 9, -9, 9, 2.4, 30))
    s.add_ribs((-2, 2), .8, 1.6)
    for x in stud_offsets(w):
        s.add_stud(x, 0, h, hollow=True)
        s.add_hole((x, 0, SIDE_STUD_HEIGHT), 'y')
    return s


def pin_plate(w, d, h):
    """A plate with holes for pins between its studs."""
    s = brick(w, d, h)
    for x in tube_offsets(w):
        s.add_plain_hole(x, 0, 0, h)
    return s


def beam(w, d, h, last_hole='pin'):
    """A beam that lies flat, with vertical holes. If it is deeper than one stud, it is bent at the front left.
    `last_hole`: "pin", or "axle" for the one on the right."""
    s, r, x, y = Shape(), BEAM_R, (w - 1) * PITCH / 2, (d - 1) * PITCH / 2
    outline = rounded_bar(x + r, r, 20)
    s.occupied.append((-x - r * .7, x + r * .7, -y - r, r - y, 0, h))
    if d > 1:
        outline = circle(-x, -y, r, math.pi, math.pi / 2, 10) + circle(x, -y, r, -math.pi / 2, math.pi, 20) + [(r - x, r - y)] + circle(-x, y, r, 0, math.pi, 20)
        s.occupied.append((-x - r, r - x, -y - r * .7, y + r * .7, 0, h))
    s.solids.append(prism(outline, 'z', 0, h))
    hollows = [[(a + p, q - y) for p, q in HOLLOW] for a in tube_offsets(w)] + [[(q - x, b + p) for p, q in HOLLOW] for b in tube_offsets(d)]
    for i, outline in enumerate(hollows):
        is_open = last_hole == 'axle' and i == w - 2
        s.cuts += [prism(outline, 'z', *ends) for ends in ([(-1, h + 1)] if is_open else [(-1, 3.2), (h - 3.2, h + 1)])]
    for a, b in [(a, -y) for a in stud_offsets(w)] + [(-x, b) for b in stud_offsets(d)[1:]]:
        if last_hole == 'axle' and a == x:
            # The hole's left arm reaches the open hollow.
            s.cuts.append(prism([(a - 4 if px < a - 2 else px, py) for px, py in axle_hole(a, b)], 'z', -1, h + 1))
            s.holes.append((('axle',), (a, b, 0), (a, b, h)))
        else:
            s.add_hole((a, b, h / 2), 'z', length=h)
    return s


def thin_beam(w, d, h):
    """A thin beam that lies flat, with holes for axles at its ends and for pins between them."""
    s, r, x = Shape(), BEAM_R, (w - 1) * PITCH / 2
    s.solids.append(prism(rounded_bar(x + r, r, 20), 'z', 0, h))
    s.occupied.append((-x - r * .7, x + r * .7, -r, r, 0, h))
    for side in (-1, 1):
        # The hole's inner arm reaches almost to the next hole.
        arm_end = .4 if w == 2 else x - 4
        s.cuts.append(prism([(side * (arm_end if a < -2 else x + a), side * b) for a, b in axle_hole()], 'z', -1, h + 1))
        s.holes.append((('axle',), (side * x, 0, 0), (side * x, 0, h)))
        if w > 2:
            s.cuts.append(prism([(side * (x - 4) + a, b) for a, b in HOLLOW], 'z', -1, h + 1))
    for a in stud_offsets(w)[1:-1]:
        s.add_hole((a, 0, h / 2), 'z', 'pin', h)
    return s


def axle(w, d, h):
    """An axle along x. The origin is its centre."""
    s, x = Shape(), w * PITCH / 2
    s.add_bar('axle', (-x, 0, 0), (x, 0, 0))
    if w == 2:  # with two grooves
        s.solids = [prism(cross(r, 1.6), 'x', a, b) for r, a, b in ((2.4, -x, -4.4), (2.4, -3.2, 3.2), (2.4, 4.4, x), (1.6, -5, 5))]
    return s


def stopped_axle(w, d, h, end='stop'):
    """An axle along x that doesn't slip through holes. `end`: "stop" for a disc at its right, or "stud"."""
    s, x = Shape(), w * PITCH / 2
    if end == 'stud':
        s.add_bar('axle', (-x, 0, 0), (x - 1.6, 0, 0))
        add_stud_end(s, x)
    else:
        s.add_bar('axle', (-x, 0, 0), (x, 0, 0))
        s.solids.append(cylinder(0, 0, 3.2, x - .8, x, 'x'))
    return s


def gear(w, d, h, teeth='24'):
    """A gear that lies flat, with a hole for an axle in the middle."""
    s, n, r = Shape(), int(teeth), w * PITCH / 2
    root, thickness = {8: (2.9, 1.3), 16: (6.8, 1.6), 24: (10.8, 1.7)}[n]
    tooth = [(root, -thickness / 2), (root * .45 + r * .55, -thickness * .45), (r, -.33)]
    s.solids.append(prism(repeat(tooth + [(a, -b) for a, b in tooth[::-1]], n), 'z', h / 2 - 1.9, h / 2 + 1.9))
    s.cuts.append(prism(axle_hole(), 'z', -1, 30))
    if n == 8:
        s.solids.append(cylinder(0, 0, 3, 0, h))
    elif n == 16:  # four spokes
        hub, spokes = [repeat([(reach, -1.4), (reach, 1.4), (3.3, 1.4), (1.4, 3.3)], 4) for reach in (4.7, 9)]
        s.solids.append(prism(hub, 'z', 0, h))
        s.cavity, s.cavity_solids = [cylinder(0, 0, 5.45, -1, 30)], [prism(spokes, 'z', -2, 31)]
        s.cuts.append(prism(rounded_bar(4, .4), 'z', -1, 30))
    else:  # a thin disc with four tubes around the hub
        tubes = [(x, y) for x in (-4, 4) for y in (-4, 4)]
        middle = [cylinder(x, y, 3.2, .75, h - .75) for x, y in tubes] + [box(-4, 4, -4.3, 4.3, .75, h - .75)]
        s.solids += [prism(circle(0, 0, 2.9, n=32), 'z', 0, h), *middle]
        s.cavity = [cylinder(0, 0, 10, -1, h / 2 - .7), cylinder(0, 0, 10, h / 2 + .7, 30)]
        s.cavity_solids = [prism(circle(0, 0, 2.9, n=32), 'z', -2, 31), *middle]
        s.cuts += [prism(rounded_bar(7.2, .85), 'z', -1, 30)] + [cylinder(x, y, STUD_R, -1, 30) for x, y in tubes]
    s.occupied += cylinder_boxes(root, h / 2 - 1.9, h / 2 + 1.9)
    s.holes.append((('axle',), (0, 0, 0), (0, 0, h)))
    return s
