"""Tiles: plates without studs."""
import math

from .outlines import circle, inset, slices
from .shape import GAP, PITCH, ROOF, STUD_R, Shape, UP, WALL, block, half_size, outlined, stud_offsets
from .solids import box, prism, strip
from .wedge_plates import outlined_plate


def tile(w, d, h):
    """A plate without studs."""
    s = block(w, d, h)
    s.add_groove(w, d)
    if w * d == 2:
        s.open_underside()
    return s


def grille(w, d, h):
    """A tile of three bars with open slots between them, on a frame with a short bridge in the middle."""
    s, x = block(w, d, h), half_size(w)
    s.cavity = [box(WALL - x, x - WALL, -2.4, 2.4, -1, 1.6), *[box(-9, 9, *sorted((side * .8, side * 2.4)), 1.6, 9) for side in (-1, 1)]]
    s.cavity_solids = [box(-1.6, 1.6, -.4, .4, -2, 2)]
    s.add_groove(w, d)
    return s


def quarter_tile(w, d, h):
    """A quarter of a disc with its corner at the back left. The stud below it shows in its round side."""
    a = half_size(w)
    s = outlined([(-a, a), *circle(-a, a, 2 * a, -math.pi / 2, math.pi / 2, 16)], h, .4)
    inner_r = 2 * a - WALL
    corner_angle = math.asin(WALL / inner_r)
    chamber = [(WALL - a, a - WALL), *circle(-a, a, inner_r, corner_angle - math.pi / 2, math.pi / 2 - 2 * corner_angle, 12)]
    opening = [*circle(-a, a, 4, -math.pi / 6, -math.pi / 6, 1), *circle(-a, a, 10, -math.pi / 3, math.pi / 6, 1)]
    s.cavity = [prism(room, 'z', -1, h - ROOF) for room in (chamber, opening)]
    s.occupied.append((-a, a * .4, -a * .4, a, 0, h))
    s.sockets.append(((0, 0, 0), UP, False))
    return s


def half_round_tile(w, d, h):
    """A tile whose front is a half circle."""
    a = half_size(w)
    outline = [*circle(0, 0, a, math.pi, math.pi, 20), (a, a), (-a, a)]
    s = outlined(outline, h, .4)
    s.occupied += [(*area, 0, h) for area in slices(outline)]
    s.sockets.append(((0, 0, 0), UP, False))
    return s


def cut_corner_tile(w, d, h):
    """An L-shaped tile without its outer corner, which lies at the front left."""
    a = half_size(w)
    s = outlined([(-a, 0), (0, -a), (a, -a), (a, -GAP), (-GAP, -GAP), (-GAP, a), (-a, a)], h, .4)
    s.cavity_solids = [box(-9, -1.6, 0, 1.6, -2, 30), box(0, 1.6, -9, -1.6, -2, 30), box(-1.6, 9, -1.6, 9, -2, 30)]
    s.cavity.append(strip(-6, -6, -2, -2, 2 * STUD_R, -1, h - ROOF))
    s.occupied += [(-a, -GAP, 0, a, 0, h), (0, a, -a, -GAP, 0, h), *[(*area, 0, h) for area in slices([(-a, 0), (0, -a), (0, 0)])]]
    s.sockets += [((x, y, 0), UP, False) for x, y in ((-4, 4), (-4, -4), (4, -4))]
    return s


def pentagon_tile(w, d, h):
    """A tile with a point at the front. All edges but the back one are bevelled."""
    x, y, bevel = half_size(w), half_size(d), 1.6
    outline = [(-x, PITCH - y), (0, -y), (x, PITCH - y), (x, y), (-x, y)]
    s = outlined_plate(w, d, h, outline, .4)
    points, faces = prism(outline, 'z', h - bevel, h)
    points[5:] = [(px, y if py > 0 else py, h) for px, py in inset(outline, bevel)]
    s.solids = [prism(outline, 'z', .4, h - bevel), s.solids[1], (points, faces)]
    s.cavity_solids.append(box(-.4, .4, -y, -7, -2, 30))
    return s


def inverted_tile(w, d, h):
    """A plate with a smooth underside. It is open at the top, with hollow studs."""
    s, a = Shape(), half_size(w)
    s.solids += [box(-a, a, -a, a, 0, h - .4), box(.4 - a, a - .4, .4 - a, a - .4, 0, h)]
    s.occupied.append((-a, a, -a, a, 0, h))
    s.hollow_top(w, stud_offsets(d), h, [(1.1 - a, ROOF), (a - 1.1, ROOF)])
    for x, y in ((4, 0), (0, 4), (-4, 0), (0, -4)):  # walls between the studs, with ribs towards the middle
        s.cavity_solids += [strip(x - y / 2, y + x / 2, x + y / 2, y - x / 2, .8, -1, h), strip(x * .4, y * .4, x, y, .8, -1, h)]
    return s
