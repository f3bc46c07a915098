"""Plates of any convex outline, such as wings."""
import math

from .outlines import circle, slices
from .shape import GAP, PITCH, ROOF, STUD_R, TUBE_R, UP, half_size, outlined, stud_offsets, tube_offsets
from .solids import box, strip, tube


def nearest_edge(outline, x, y):
    """Returns how far a point lies within a convex outline, and the direction to the nearest edge."""
    edges = []
    for (ax, ay), (bx, by_) in zip(outline, outline[1:] + outline[:1]):
        length = math.hypot(bx - ax, by_ - ay)
        nx, ny = (by_ - ay) / length, (ax - bx) / length
        edges.append(((ax - x) * nx + (ay - y) * ny, nx, ny))
    return min(edges)


def outlined_plate(w, d, h, outline, groove=0.0):
    """A plate of any convex outline, or a tile if it has a groove. Its wall has gaps for studs that lie partly
    below it."""
    s = outlined(outline, h, groove)
    s.occupied += [(a, b, low, high, 0, h) for a, b, low, high in slices(outline, 2)]
    for x in stud_offsets(w):
        for y in stud_offsets(d):
            room, nx, ny = nearest_edge(outline, x, y)
            def line(start, end, width, z0, z1):
                return strip(x + nx * start, y + ny * start, x + nx * end, y + ny * end, width, z0, z1)
            if room > STUD_R + .2 and not groove:
                s.add_stud(x, y, h)
            if room > -1.2:
                s.sockets.append(((x, y, 0), UP, False))
                if room < STUD_R + .2:
                    s.cavity.append(line(room - 2, room + 2, 2 * STUD_R, -1, h - ROOF))
                elif 5 < room < 6:  # a rib between two gaps
                    s.cavity_solids.append(line(STUD_R, room, 1.2, -2, 30))
    for x in tube_offsets(w):
        for y in tube_offsets(d):
            if nearest_edge(outline, x, y)[0] > 4:
                s.cavity_solids.append(tube(x, y, TUBE_R, STUD_R, -2, 30))
                s.sockets.append(((x, y, 0), UP, False))
    return s


def cut_plate(w, d, h, left, right):
    """A plate without its front corners. `left` and `right`: how many studs wide and deep the missing triangles
    are, such as "22"."""
    x, y = half_size(w), half_size(d)
    (left_x, left_y), (right_x, right_y) = [[int(size) * PITCH for size in cut] for cut in (left, right)]
    corners = [(-x, min(left_y - y, y)), (left_x - x, -y), (x - right_x, -y), (x, min(right_y - y, y)), (x, y), (-x, y)]
    return outlined_plate(w, d, h, list(dict.fromkeys(corners)))


def trapezoid_plate(w, d, h):
    """A plate that is one stud narrower on each side at the front. Walls below it separate its middle."""
    s = cut_plate(w, d, h, '12', '12')
    s.cavity_solids += [box(*sorted((side * 6.4, side * 7.9)), -9, 9, -2, 30) for side in (-1, 1)]
    s.cuts += [box(*sorted((side * 15.4, side * 20)), -9, 9, -1, 9) for side in (-1, 1)]  # blunt tips
    return s


def round_corner_plate(w, d, h):
    """A plate whose front right corner is round. With four studs, it is a quarter of a disc."""
    x, y = half_size(w), half_size(d)
    r = 2 * x if w == 4 else 2 * x - PITCH
    arc = circle(x - r, r - y, r, -math.pi / 2, math.pi / 2, 20)
    return outlined_plate(w, d, h, [*arc, (-x, y)] if w == 4 else [(-x, -y), *arc, (x, y), (-x, y)])


def wedge_plate(w, d, h, side):
    """A plate that narrows to one stud's width at the back. `side`: the slanted one, "left" or "right"."""
    x, y, sign = half_size(w), half_size(d), 1 if side == 'right' else -1
    outline = [(sign * a, b) for a, b in ((-x, -y), (x, -y), (-GAP, y), (-x, y))][::sign]
    s = outlined(outline, h)
    s.occupied += [(a, b, low, high, 0, h) for a, b, low, high in slices(outline, 2)]
    s.add_sockets(w, d)
    def reaches(stud_x, stud_y):
        return stud_x - STUD_R < 4 - stud_y / d
    s.sockets = [socket for socket in s.sockets if reaches(sign * socket[0][0], socket[0][1])]
    for stud_y in stud_offsets(d):
        s.add_stud(sign * -4, stud_y, h)
        if reaches(4, stud_y):  # a gap in the slanted wall, for a stud that is only partly covered
            s.cavity.append(box(*sorted((sign * 1.6, sign * 9)), stud_y - 2.2, stud_y + 2.2, -1, h - ROOF))
    return s
