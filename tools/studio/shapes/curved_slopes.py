"""Curved slopes."""
import math
from itertools import groupby

from .outlines import bow, quarter_arc, section, slices
from .shape import GAP, PITCH, PLATE, ROOF, Shape, WALL, cylinder_boxes, half_size, stud_offsets, tube_offsets
from .slopes import sloped
from .solids import box, cylinder, joined, prism, strip


def curved_slope(w, d, h, steps, kind='single'):
    """A slope that falls to the front in a curve, or to both sides if it is "double". `steps`: for each row of
    studs from the front, how many plates fit under it."""
    s, x, y = Shape(), half_size(w), half_size(d)
    surface = bow(y, 1.6, h) if kind == 'double' else [(y + py, z) for py, z in bow(2 * y, 1.6, h) if py <= 0]
    s.solids.append(prism([(-y, 0), (y, 0), *surface[::-1]], 'x', -x, x))
    heights = [int(step) * PLATE for step in steps]
    last = 0
    for z, rows in groupby(heights):  # a chamber for all rows of the same height
        first, last = last, last + len(list(rows))
        front, back = (first - d / 2) * PITCH, (last - d / 2) * PITCH
        start, end = max(front, -y), min(back, y)
        s.occupied += [(-x, x, *area) for area in slices([(start, z), (end, z), *section(surface, start, end)[::-1]])]
        start, end = front + GAP + WALL, back - GAP - WALL
        # Next to a lower row, ribs hold the studs instead of a wall.
        ribs = []
        if first and heights[first - 1] < z:
            start = front - GAP
            ribs.append((front - 1, front + WALL))
        if last < d and heights[last] < z:
            end = back + GAP
            ribs.append((back - WALL, back + 1))
        s.cavity_solids += [box(cx / 2 - .5, cx / 2 + .5, *ys, -1, 30) for ys in ribs for cx in stud_offsets(2 * w - 1)]
        ceiling = [(py, pz - WALL) for py, pz in section(surface, start, end)]
        s.cavity.append(prism([(start, -1), (end, -1), *ceiling[::-1]], 'x', WALL - x, x - WALL))
        s.add_sockets(w, last - first, z, y=(front + back) / 2)
        if z:
            s.cuts.append(box(-x - 1, x + 1, front - GAP, back + GAP, -1, z))
    if d == 1:
        s.add_groove(w, d)
    return s


def notched_slope(w, d, h, side):
    """A curved slope that lacks a front corner, where the stud below it shows. `side`: of the other corner, "left"
    or "right"."""
    s, sign = curved_slope(w, d, h, '01'), 1 if side == 'right' else -1
    s.cuts.append(prism([(sign * a, b) for a, b in ((-9, 5), (-9, -9), (9, -9), (9, -6.8), (2.8, -6.8))], 'z', -1, 30))
    s.cavity_solids.append(strip(sign * -6, 3.1, sign * 6, -8.9, 2, 1.6, 30))  # a wall above that stud
    s.occupied = [area for area in s.occupied if area[3] > 1]
    s.occupied += [(*sorted((sign * (-4 - front), sign * 3.9)), front, front + 2, 0, 4.8 + front * .35) for front in (-6, -4, -2)]
    return s


def long_curve(w, d, h):
    """A slope that falls to the front in a curve, from two rows of studs at the back."""
    y = half_size(d)
    back = y + GAP - 2 * PITCH
    surface = [(back - (back + y) * i / 12, h - (h - 1.6) * (i / 12) ** 1.72) for i in range(13)]
    ceiling = [(a, b - ROOF) for a, b in surface if b > 2 * ROOF]
    s = sloped(w, d, h, [(-y, 0), (y, 0), (y, h), *surface], [(WALL - y, -1), (y - WALL, -1), (y - WALL, h - ROOF), *ceiling, (WALL - y, 1.6)], stud_offsets(d)[-2:])
    s.open_underside()
    for middle in tube_offsets(d):
        s.cavity_solids += [prism([(side * 2.5, b - .6), (side * 2.5, b + .6), (side * 1.4, b)], 'z', -2, 30) for side in (-1, 1) for b in (middle - 2, middle + 2)]
    s.cavity_solids += [box(-9, 9, b - .4, b + .4, 1.6, 30) for b in (-PITCH, PITCH)]
    return s


def curved_brick(w, d, h):
    """A brick with a round front. If it is two studs deep, its back is round, too."""
    def side_view(margin, bottom):
        y = half_size(d) - margin
        arc = quarter_arc(y, 1.6, PITCH - GAP - margin, h - 1.6 - margin)
        return [(y, bottom), (-y, bottom), *[(-a, b) for a, b in arc], *(arc[-2::-1] if d == 2 else [(y, h - margin)])]
    s = sloped(w, d, h, side_view(0, 0), side_view(WALL, -1), [] if d == 2 else stud_offsets(d)[1:])
    if d == 2:
        s.add_top_studs(stud_offsets(w), [0], h, hollow=True)
    return s


def fender(w, d, h):
    """A low part with two studs, whose front and sides are curved."""
    s, x, y = Shape(), half_size(w), half_size(d)
    def body(wall, bottom):
        side_x, sections = x - wall, []
        for angle in (math.pi / 2 * i / 8 for i in range(9)):
            front, rise = math.cos(angle), math.sin(angle)
            side, top = 1.6 + 1.8 * (1 - front) - .4 * wall * rise, 1.61 + (h - 1.6 - wall) * rise
            top_x = 4 + (side_x - 4) * (1 - rise) ** .8
            corners = [(-side_x, bottom), (side_x, bottom), (side_x, side), (top_x, top), (-top_x, top), (-side_x, side)]
            sections.append([(a, (wall - y) * front, b) for a, b in corners])
        return joined([*sections, [(a, y - wall, b) for a, _, b in sections[-1]]])
    s.solids += [body(0, 0), *[cylinder(a, 4, 3.7, 0, h) for a in (-4, 4)]]
    s.cavity.append(body(WALL, -1))
    s.occupied += [(-x, x, -y, y, 0, 1.6), (-x, x, -5, y, 1.6, 2.8), (-4.5, 4.5, -4, y, 2.8, 5), (-4, 4, 0, y, 2.8, h)]
    s.occupied += [area for a in (-4, 4) for area in cylinder_boxes(3.7, 2.8, h, a, 4)]
    s.add_sockets(w, d)
    s.add_top_studs(stud_offsets(w), [4], h)
    return s


def lipped_slope(w, d, h):
    """A curved slope with slanted sides, a sunken middle and a lip at the front."""
    s, x, y, lip, ridge = Shape(), half_size(w), half_size(d), 3.2, 4.8
    def arc(top):
        return [(y + a, b) for a, b in bow(2 * y + lip, lip, top) if a <= 0]
    def above(line, start, end, fall=0):
        points, faces = prism([(-30, 30), (-30, lip - 9), *line, (30, line[-1][1]), (30, 30)], 'x', start, end)
        return [(a, b, c - (abs(a) - ridge) * fall) for a, b, c in points], faces
    outline = [(-y, 0), (y, 0), *arc(h)[::-1]]
    s.solids.append(prism(outline, 'x', -x, x))
    s.cuts += [above(arc(h), *sorted((side * ridge, side * 9)), 1.05) for side in (-1, 1)]
    s.cuts += [above(arc(h - .8), -4.4, 4.4), box(-4.4, 4.4, -30, -y, -1, 2.4), box(-4.4, 4.4, y - .4, 30, -1, 2 * PLATE)]
    ceiling = [(a, b - 2) for a, b in section(arc(h - .8), WALL - y, y - WALL)]
    s.cavity.append(prism([(WALL - y, -1), (y - WALL, -1), *ceiling[::-1]], 'x', WALL - x, x - WALL))
    s.add_sockets(w, d)
    lower_outline = [(-y, 0), (y, 0), *[(a, b - lip) for a, b in arc(h)[::-1] if a > -y]]
    s.occupied += [(-half_width, half_width, *area) for half_width, shape in ((ridge, outline), (x, lower_outline)) for area in slices(shape)]
    return s


def curved_inverted(w, d, h):
    """A part with a curved underside, which has no sockets, and studs on two levels."""
    s, x, y = Shape(), half_size(w), half_size(d)
    underside = [(y + py, h - z) for py, z in bow(2 * y, 1.6, h) if py <= 0]
    s.solids.append(prism([*underside, (y, PLATE), (-GAP, PLATE), (-GAP, h), (-y, h)], 'x', -x, x))
    for top, end in ((PLATE, y), (h, -GAP)):
        s.occupied += [(-x, x, *area) for area in slices([*section(underside, -y, end), (end, top), (-y, top)])]
    floor = [(py, z + ROOF) for py, z in underside]
    s.hollow_top(w, [-4], h, section(floor, 1.2 - y, -1.3))
    s.hollow_top(w, [4], PLATE, section(floor, -GAP, y - 1.2))
    return s
