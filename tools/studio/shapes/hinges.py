"""Hinges, joints and turntables."""
import math

from .bricks import brick
from .outlines import circle, repeat
from .shape import PIN_R, PITCH, PLATE, ROOF, STUD_R, Shape, TUBE_R, WALL, block, cylinder_boxes, half_size, stud_offsets
from .solids import ball, box, cylinder, prism, tube


def hinge(w, d, h):
    """Two halves that turn around a post at the front, shown straight."""
    s, x, y, post_r = brick(w, d, h), half_size(w), half_size(d), 3.2
    seam = max(h - PLATE, PLATE / 2)  # the upper part of the post belongs to one half, the lower part to the other
    s.solids.append(cylinder(0, -4, post_r, 0, h))
    s.occupied.append((-2.2, 2.2, -6.2, -4, 0, h))
    s.cavity = [box(*sorted((side * 1.6, side * (x - WALL))), WALL - y, y - WALL, -1, h - ROOF) for side in (-1, 1)]
    s.cavity_solids = [cylinder(0, -4, post_r, -2, 30), cylinder(-8, 0, PIN_R, -2, 30), cylinder(8, 0, PIN_R, -2, 30)]
    s.sockets = [socket for socket in s.sockets if socket[0][0]]
    def joint(start, turn, inner_r):
        return [*circle(0, -4, post_r + .1, start, turn, 12), *circle(0, -4, inner_r, start + turn, -turn, 12)]
    s.cuts += [cylinder(0, -4, 1.4, -1, seam), box(-.1, .1, post_r - 4, 9, -1, 30)]
    s.cuts += [prism(joint(math.pi / 2, math.pi / 2, post_r - .1), 'z', seam, 30), prism(joint(math.pi, math.pi, post_r - .4), 'z', seam - .1, seam + .1)]
    return s


def hinge_base(w, d, h):
    """A brick that is open in front. Its two cheeks hold the pins of a `hinge_top`."""
    s, x, y, pin_z = block(w, d, PLATE), half_size(w), half_size(d), 5.6
    s.cavity_solids.append(box(-.8, .8, -9, 9, -2, 30))
    s.add_box(-x, x, 2.8, y, 0, h)
    cheek = [(-3.2, 1), (-3.2, pin_z), (-2.9, 6.9), (-2.3, 7.8), (-1.95, 8), (-1.6, 7.8), *circle(0, pin_z, 1.6, 2.5, 4.42, 16), (1.8, h), (3, h), (3, 1)]
    for a in (-x, x - WALL):
        s.solids.append(prism(cheek, 'x', a, a + WALL))
        s.occupied += [(a, a + WALL, -3.2, 3, PLATE, 4), (a, a + WALL, -3, -1.6, 4, 7.6), (a, a + WALL, 1.6, 3, 4, h)]
    s.solids.append(prism([(-.8, 3), (.8, 3), *circle(0, pin_z, .8, 0, math.pi, 8)], 'x', -.8, .8))
    s.cuts.append(box(-x - 1, x + 1, -9, -3.2, 1.6, 9))
    s.holes.append((('hinge',), (-x, 0, pin_z), (x, 0, pin_z)))
    return s


def hinge_top(w, d, h):
    """A thin plate on two pins, which turns on a `hinge_base` one plate below it."""
    s, x, y, pin_z, r = Shape(), half_size(w), half_size(d), 2.4, 2.4
    s.add_box(-x, x, -y, y, h - .8, h)
    for a in (-6.4, -1.6, .8, 5.6):
        s.solids.append(prism([(r - 4, h - .5), *circle(-4, pin_z, r, 0, -math.pi, 12), (-4 - r, h - .5)], 'x', a, a + .8))
    s.solids.append(box(-2.5, 2.5, -4.8, -3.2, h - 1.6, h - .5))
    for side in (-1, 1):
        s.add_box(*sorted((side * 2.4, side * 5.7)), -4.8, -3.2, .2, h - .5)
        s.solids.append(cylinder(-4, pin_z, 1.6, *sorted((side * 6, side * x)), 'x'))
    s.bars.append(('hinge', (-x, -4, pin_z), (x, -4, pin_z)))
    s.add_top_studs(stud_offsets(w), stud_offsets(d), h, hollow=True)
    return s


def finger_plate(w, d, h, fingers='1'):
    """A plate with one or two fingers at its right end. One finger fits between two, and they lock at steps."""
    s, x, joint, joint_z, r = brick(w, d, h), half_size(w), (w + 1) * PITCH / 2, 2.4, 2.4
    if fingers == '1':
        s.solids.append(prism([(x - .5, 0), (joint + 2, 0), (joint + 2.2, joint_z), (joint + 2, 4.9), (joint - 1.9, 5.35), (x, PLATE), (x - .5, PLATE)], 'y', -1.6, 1.6))
        s.occupied.append((x, joint + 2, -1.6, 1.6, 0, 4.8))
        ratchet = [(x - .5, 1), (x, 1), (joint - 2.3, 1.6), (joint - 2, 1.9), (joint - 2.8, joint_z), (joint - 2, 2.9), (joint - 2.3, 3.2), (x + .4, 3.6), (x - .5, 2.8)]
        s.solids.append(prism(ratchet, 'y', -3.6, 3.6))
        s.cuts += [cylinder(joint, joint_z, 1.35, *sorted((side * .8, side * 2)), 'y') for side in (-1, 1)]
        s.bars.append(('finger', (joint, -1.6, joint_z), (joint, 1.6, joint_z)))
        return s
    teeth = [(joint + a, joint_z + b) for a, b in repeat([(r, 0), (2.1, .35), (2.1, .6)], 16)]
    for side in (-1, 1):
        ys = sorted((side * 1.6, side * 3.4))
        s.uncarved.append(prism(teeth, 'y', ys[0] - .05, ys[1] + .05))
        s.solids.append(prism([(x - .5, 0), (joint, 0), (joint, 2 * r), (joint - 2.4, 2 * r), (x, PLATE), (x - .5, PLATE)], 'y', *ys))
        s.solids.append(cylinder(joint, joint_z, 1.35, *sorted((side * 1.2, side * 2)), 'y'))
        s.occupied.append((x, joint + 1.7, *ys, .4, 4.4))
    s.holes.append((('finger',), (joint, -1.6, joint_z), (joint, 1.6, joint_z)))
    return s


def joint_plate(w, d, h, kind):
    """A plate with half of a joint one stud in front of its middle. `kind`: "ball" or "socket"."""
    s, y, z, r = block(w, d, h), -PITCH, h / 2, 3.2
    s.add_top_studs(stud_offsets(w), [0], h, hollow=True)
    middle = (0, y, z - 1), (0, y, z + 1)
    if kind == 'ball':
        s.uncarved += [cylinder(0, z, 1.6, y, -3.5, 'y'), ball(y, z, r)]
        s.bars.append(('ball', *middle))
        s.occupied += [(-1.2, 1.2, y, -4, .4, 2.8), (-1.8, 1.8, y - 1.8, y + 1.8, z - 1.8, z + 1.8)]
    else:
        s.add_box(-3.9, 3.9, y - 2, -4.2, z - 3.1, z + 3.1)
        s.add_box(-3.9, 3.9, -4.3, -3.5, 0, h)
        slot = [(1.9, y - 9), *circle(0, y, 1.9, 0, math.pi, 12), (-1.9, y - 9)]
        s.cuts += [ball(y, z, r), cylinder(0, z, 2.9, y - 9, y, 'y'), prism(slot, 'z', -9, 9)]
        s.holes.append((('ball',), *middle))
    return s


def turntable_base(w, d, h):
    """A plate with a round recess for a `turntable_top`."""
    s, x, y, floor, r = block(w, d, h), half_size(w), half_size(d), 1.6, 7
    s.cavity = [box(WALL - x, x - WALL, WALL - y, y - WALL, -1, floor + .1)]
    s.cavity_solids = [box(-1.6, 1.6, -9, 9, .4, 30), box(-9, 9, -1.6, 1.6, .4, 30), cylinder(0, 0, TUBE_R, -2, 30)]
    s.cuts += [cylinder(0, 0, r, floor, 9), cylinder(0, 0, STUD_R, -1, .8), cylinder(0, 0, 1.7, 0, 9)]
    s.add_groove(w, d)
    s.holes.append((('turntable',), (0, 0, 0), (0, 0, floor)))
    s.occupied = [(-x, x, -y, y, 0, floor)] + [(*sorted((a * 5.2, a * x)), *sorted((b * 5.2, b * y)), floor, h) for a in (-1, 1) for b in (-1, 1)]
    return s


def turntable_top(w, d, h):
    """A disc with four studs that turns in a `turntable_base`, at the same height."""
    s, floor, r = Shape(), 1.6, 6.9
    s.solids += [cylinder(0, 0, r, floor, h), tube(0, 0, 1.6, 1.05, 0, floor + .2)]
    s.add_top_studs(stud_offsets(w), stud_offsets(d), h)
    s.cuts += [tube(0, 0, 12, r, 0, h), box(-9, 9, -.3, .3, -1, floor)]
    s.bars.append(('turntable', (0, 0, 0), (0, 0, floor)))
    s.occupied += cylinder_boxes(r, floor, h)
    return s
