"""Brackets: plates with a wall or a step."""
import math

from .bricks import brick
from .outlines import circle
from .shape import FRONT, GAP, PITCH, PLATE, ROOF, Shape, WALL, half_size, stud_offsets, tube_offsets
from .solids import box, prism


def bracket(w, d, h, wall_width, wall_direction):
    """A plate with a thin wall of studs at its front. `wall_width`: in studs; `wall_direction`: "up" or
    "down", with "2" for two rows of studs."""
    s, x, front, rows = brick(w, 1, PLATE), half_size(w), -PITCH / 2, 2 if wall_direction.endswith('2') else 1
    wall_x, face = half_size(int(wall_width)), front - 1.6
    sign, start = (1, 0) if wall_direction.startswith('up') else (-1, PLATE)  # start: the edge that is flush with the plate
    end = start + sign * (rows * PITCH - GAP)
    corners = [circle(side * (wall_x - .8), end - sign * .8, .8, angle, sign * math.pi / 2, 5) for side, angle in ((1, 0), (-1, sign * math.pi / 2))]
    s.solids[0] = box(-x, x, front - .5, half_size(1), 0, PLATE)
    s.solids.append(prism([(-wall_x, start), (wall_x, start), *corners[0], *corners[1]], 'y', face, front))
    s.occupied.append((-wall_x, wall_x, face, front, *sorted((start, end))))
    s.cavity = [box(WALL - x, x - WALL, front, half_size(1) - WALL, -1, PLATE - ROOF)]
    s.cavity_solids += [box(rib_x - .6, rib_x + .6, front, front + 1.6, -2, 9) for rib_x in stud_offsets(w) + tube_offsets(w)]
    for stud_x in stud_offsets(int(wall_width)):
        for row in range(rows):
            s.add_stud(stud_x, face, start + sign * (row + .5) * PITCH, FRONT, hollow=True)
    return s


def step_bracket(w, d, h):
    """Two plates on different levels with a block between them. Both have a hole for a pin."""
    s, x, y, upper, middle = Shape(), half_size(w), half_size(d), h - PLATE, PITCH / 2 - GAP
    s.add_box(-x, x, -y, middle, 0, PLATE)
    s.add_box(-x, x, -middle, middle, 0, h)
    s.add_box(-x, x, -middle, y, upper, h)
    s.cavity = [box(WALL - x, x - WALL, *room) for room in ((WALL - y, -middle, -1, PLATE - ROOF), (WALL - middle, middle - WALL, -1, h - ROOF), (middle, y - WALL, upper - 1, h - ROOF))]
    s.add_sockets(w, 1)
    for side, z in ((-1, 0), (1, upper)):
        s.add_sockets(w, 2, z, y=side * 12)
        s.cavity_solids += [box(a - .5, a + .5, *sorted((side * 3.5, side * 5.6)), -2, 30) for a in (-4, 4)]
        s.add_plain_hole(0, side * 12, z, z + PLATE)
    s.cavity_solids.append(box(-.6, .6, 3, 30, upper, 30))
    s.add_top_studs(stud_offsets(w), [-16, -8], PLATE)
    s.add_top_studs(stud_offsets(w), [0, 8, 16], h)
    return s
