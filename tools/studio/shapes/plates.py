"""Plates with straight or round edges."""
import math

from .bricks import brick
from .outlines import circle, rounded_bar
from .shape import FRONT, PITCH, PLATE, ROOF, Shape, WALL, block, cylinder_boxes, half_size, stud_offsets
from .solids import box, cylinder, joined, prism
from .tiles import tile


def jumper(w, d, h):
    """A plate whose studs lie between the positions of the grid: two if it is three studs wide, else one."""
    s = block(w, d, h) if w * d == 2 else tile(w, d, h)
    s.add_top_studs(stud_offsets(w - 1) if w > 2 else [0], [0], h, hollow=True)
    if w > 2:
        s.open_underside()
        s.add_ribs((-6, -2, 2, 6), .6, 1.4)
    return s


def two_studs(w, d, h):
    """A plate with only two studs: at its ends, or in its back row if it has more than one."""
    s, xs = block(w, d, h), stud_offsets(w)
    s.add_top_studs([xs[0], xs[-1]], [stud_offsets(d)[-1]], h)
    return s


def stepped(w, d, h):
    """A plate with a higher front row, which has side studs. They are slightly too small and too low, to
    leave space for the rounded edge above."""
    s, x, y = block(w, d, PLATE), half_size(w), half_size(d)
    s.add_box(-x, x, -y, 0, 0, h)
    s.cavity.append(box(WALL - x, x - WALL, WALL - y, -WALL, -1, h - ROOF))
    for stud_x in stud_offsets(w):
        s.add_stud(stud_x, -4, h)
        s.add_stud(stud_x, 4, PLATE)
        s.add_stud(stud_x, -d * PITCH / 2, 3.85, FRONT, hollow=True, radius=2.23)
    return s


def round_ended(w, d, h):
    """A plate with round ends and holes through its studs."""
    s, x, r = block(w, d, h), half_size(w), half_size(d)
    s.solids[0] = prism(rounded_bar(x, r, 20), 'z', 0, h)
    s.cavity[0] = prism(rounded_bar(x - WALL, r - WALL, 20), 'z', -1, h - ROOF)
    s.occupied = [(-4, 4, -r, r, 0, h), *cylinder_boxes(r, 0, h, -4), *cylinder_boxes(r, 0, h, 4)]
    for stud_x in stud_offsets(w):
        s.add_stud(stud_x, 0, h, hollow=True, hole_depth=h + 1)
    return s


def rail_plate(w, d, h):
    """A plate with a groove for a sliding door along its front."""
    s, x = brick(w, d, h), half_size(w)
    s.add_box(-x, x, -7.6, -6.4, 0, h)
    s.add_box(-x, x, -6.5, -3.5, 1.2, 2)
    return s


def hitch(w, d, h):
    """A plate with a round front and a hole in it."""
    s, x, y = Shape(), half_size(w), half_size(d)
    middle, hole_y = x - y, (1 - d) * PITCH / 2
    s.solids.append(prism([*circle(0, middle, x, math.pi, math.pi), (x, y), (-x, y)], 'z', 0, h))
    s.occupied += [(-x, x, middle, y, 0, h), *cylinder_boxes(x, 0, h, y=middle)]
    s.cavity += [prism(circle(0, middle, x - WALL, math.pi, math.pi), 'z', -1, h - ROOF), box(WALL - x, x - WALL, middle + WALL, y - WALL, -1, h - ROOF)]
    s.cavity_solids.append(cylinder(0, hole_y, 3.2, -2, 30))
    s.add_plain_hole(0, hole_y, 0, h)
    s.add_sockets(w, d - 1, y=4)
    s.add_top_studs(stud_offsets(w), [0, 8], h)
    return s


def tooth(y, length, half_width, height, hollow=0):
    """A tooth that points to the front and has a flat underside. `y`: its root; `hollow`: depth of the pit in its
    underside."""
    rings = []
    arc = [(math.cos(math.pi * i / 12), math.sin(math.pi * i / 12)) for i in range(13)]
    for t in (i / 8 for i in range(9)):
        size, hollow_size = 1 - .85 * t * t, max(1 - 1.7 * t * t, 0)
        rings.append([(half_width * size * a, y - length * t, height * size * b) for a, b in arc])
        if hollow:
            rings[-1] += [(2.3 * hollow_size * a, y - length * t, hollow * hollow_size * b) for a, b in arc[::-1]]
    return joined(rings)


def tooth_plate(w, d, h, direction='front'):
    """A plate with a tooth. `direction`: "front", or "down" for one that hangs in front of the plate."""
    s, x, y = brick(w, d, h), half_size(w), -half_size(d)
    if direction == 'front':
        s.uncarved.append(tooth(y + .2, 8.2, x, h, 1.2))
        s.occupied += [(-3.4, 3.4, y - 3, y, 0, 1.6), (-2, 2, y - 6, y, 0, 1.6)]
    else:
        points, faces = tooth(y, 6.4, x, 3.2)
        points = [(a, y - c, b - y) for a, b, c in points]
        root = [(a, b) for a, b, c in points if c == 0]
        s.solids[0] = prism([*root, (-x, -y), (x, -y)], 'z', 0, h)
        s.solids.append((points, faces))
        s.occupied += [(-3, 3, y - 1.6, y, -3, h), (-1.6, 1.6, y - 1.6, y, -6, -3)]
    return s
