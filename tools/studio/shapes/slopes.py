"""Straight slopes."""
import math

from .outlines import circle, inset, mirrored, quarter_arc, section, slices
from .shape import GAP, PITCH, PLATE, ROOF, STUD_R, Shape, UP, WALL, from_side, half_size, stud_offsets
from .solids import box, cylinder, prism, revolve, turned


def sloped(w, d, h, outline, cavity_outline, stud_ys=()):
    """Creates a slope from its side view. `outline` and `cavity_outline` are points (y, z)."""
    s = from_side(w, outline, cavity_outline)
    s.add_sockets(w, d)
    s.add_top_studs(stud_offsets(w), stud_ys, h)
    return s


def slope(w, d, h, stud='solid'):
    """A slope that falls from a row of studs at the back to a low front edge. `stud`: "open" for a hole through
    it."""
    y = half_size(d)
    back = y - PITCH + GAP
    slope_points = [(back, h), (-y, 1.6)]
    cavity_outline = inset([(-y, -9), (y, -9), (y, h), *slope_points], ROOF)
    s = sloped(w, d, h, [(-y, 0), (y, 0), (y, h), *slope_points], cavity_outline, [y + GAP - PITCH / 2])
    if h > 10:  # Tall ones are empty inside. Only narrow ones hold a stud in their middle, between the walls.
        s.cavity_solids, s.sockets = [], s.sockets[:4]
    if stud == 'open':
        top_stud, s.studs = s.studs[0][0], []
        s.add_stud(*top_stud, hollow=True)
        s.cuts.append(cylinder(*top_stud[:2], 1.5, h - 2, h + 1))
    return s


def low_slope(w, d, h):
    """A small slope without studs, with two rounded corners."""
    x, y, top = half_size(w), half_size(d), h - .16
    cavity_outline = [(WALL - y, -1), (y - WALL, -1), (y - WALL, top - 2), (-2, 1.6), (WALL - y, 1.6)]
    s = sloped(w, d, h, [(-y, 0), (y, 0), (y, top), (y - .3, top), (-y, 1.6)], cavity_outline)
    for side in (-1, 1):
        outline = [*circle(x - .8, top - .8, .8, 0, math.pi / 2, 6), (x - .8, top + 1), (x + 1, top + 1), (x + 1, top - .8)]
        s.cuts.append(prism([(side * px, z) for px, z in outline], 'y', -9, 9))
    s.add_groove(w, d)
    return s


def ridge(w, d, h):
    """A slope that falls to the front and to the back."""
    y = half_size(d)
    outline = [(-y, 0), (y, 0), (y, 1.6), (.3, h), (-.3, h), (-y, 1.6)]
    return sloped(w, d, h, outline, inset([(-y, -9), (y, -9), (y, 1.6), (0, h), (-y, 1.6)], ROOF))


def corner_slope(w, d, h):
    """A slope that falls to the front and to the left, with one stud at the back right."""
    s, y = slope(w, d, h), half_size(d)
    back = y - PITCH + GAP
    above = [(-y - 1, 1.6 - (h - 1.6) / (back + y)), (back, h), (back, 40), (-y - 1, 40)]  # the space above the left side
    s.cuts.append(prism(above, 'y', -30, 30))
    s.cavity_solids.append(prism([(x + ROOF * math.sqrt(2), z) for x, z in above], 'y', -30, 30))
    s.solids, s.studs = s.solids[:1], []
    s.add_stud(y + GAP - 4, y + GAP - 4, h)
    s.occupied = [(a, b, a, b, low, high) for a, b, low, high in slices([(-y, 0), (y, 0), (y, h), (back, h), (-y, 1.6)])]
    return s


def slotted_slope(w, d, h):
    """A low slope with four slots between slanted bars."""
    x, y, slots = half_size(w), half_size(d), (-5.6, -2.4, .8, 4)
    def surface(py):
        return h - .2 - .3 * (y - py)
    ceiling = [(py, surface(start) - .5) for start in slots for py in (start, start + 3.2)]  # a step for each bar
    ceiling[0], ceiling[-1] = (WALL - y, ceiling[0][1]), (y - WALL, ceiling[-1][1])
    s = sloped(w, d, h, [(-y, 0), (y, 0), (y, surface(y)), (-y, surface(-y))], [(y - WALL, -1), (WALL - y, -1), *ceiling])
    field = [(end, surface(end) + z) for end, z in ((.9 - y, -.3), (y - .9, -.3), (y - .9, .2), (.9 - y, .2))]  # slightly raised
    s.solids.append(prism(field, 'x', .9 - x, x - .9))
    for start in slots:
        bar = [(start + 1.6, surface(start) - .5), (start + 2.4, surface(start + 2.4) + .2)]
        s.cuts.append(prism([(start, -1), (start + 1.6, -1), *bar, (start + 2.4, 9), (start, 9)], 'x', WALL - x, x - WALL))
    s.open_underside()
    s.add_groove(w, d)
    return s


def pyramid(w, d, h):
    """A small pyramid with a square base."""
    s, r = Shape(), half_size(w)
    def four_sided(*profile):
        return turned(revolve([(0, profile[0][1]), *[(a * math.sqrt(2), z) for a, z in profile], (0, profile[-1][1])], n=4), 'z', 45)
    s.solids.append(four_sided((r, 0), (r, 1.6), (.2, h - .1)))
    s.cavity.append(four_sided((r - WALL, -1), (r - WALL, 2.4), (1.2, h - 2.6)))
    s.occupied += [(a, b, a, b, low, high) for a, b, low, high in slices([(-r, 0), (r, 0), (r, 1.6), (0, h), (-r, 1.6)])]
    s.sockets.append(((0, 0, 0), UP, False))
    s.add_groove(w, d)
    return s


def cutout_slope(w, d, h):
    """A slope with a stud behind it, one plate above the ground."""
    x, y = half_size(w), half_size(d)
    room = [(WALL - y, -1), (y - WALL, -1), (y - WALL, 1.6), (-1.9, 1.6), (-1.9, 5.9), (WALL - y, 1.6)]
    s = from_side(w, [(-y, 0), (y, 0), (y, PLATE), (-GAP, PLATE), (-GAP, h - .1), (-.4, h - .1), (-y, 1.6)], room)
    s.cuts += [prism([(side * x, h - .8), (side * (x - .8), h), (side * x, h + .8)], 'y', -9, 9) for side in (-1, 1)]  # two corners
    s.add_sockets(w, d)
    s.add_stud(0, 4, PLATE)
    return s


def overhang(w, d, h):
    """A part whose back lies on a stud two plates above the ground. Its front is a slope, or a curve if there is a
    stud behind it."""
    y, bottom, top = half_size(d), 2 * PLATE, 3 * PLATE
    if h > top:
        front, ceiling = [[(-a, b) for a, b in quarter_arc(y - wall, 4.8, y - GAP - 2 * wall, h - 4.8 - wall)][::-1] for wall in (0, WALL)]
        front.insert(0, (-GAP, top))
    else:
        front, ceiling = [(-GAP, h), (-y, 1.6)], [(-GAP - WALL, 6.2), (WALL - y, 1.6)]
    front_room = [(WALL - y, -1), (-GAP - WALL, -1), *ceiling]
    back_room = [(-GAP, bottom - 1), (y - WALL, bottom - 1), (y - WALL, top - ROOF), (-GAP, top - ROOF)]
    s = from_side(w, [(-y, 0), (-GAP, 0), (-GAP, bottom), (y, bottom), (y, top), *front], front_room, back_room)
    s.cavity_solids.append(box(-.6, .6, -1, 1.5, bottom, 30))
    s.sockets += [((0, -4, 0), UP, False), ((0, 4, bottom), UP, False)]
    if h > top:
        s.add_stud(0, 4, top)
    return s


def inverted_slope(w, d, h):
    """A part with a slanted underside. Only its back row sits on studs."""
    x, y = half_size(w), half_size(d)
    back = y - PITCH + GAP
    s = from_side(w, [(-y, h - 1.6), (back, 0), (y, 0), (y, h), (-y, h)])
    *front_ys, back_y = stud_offsets(d)
    s.cavity.append(box(WALL - x, x - WALL, back + WALL, y - WALL, -1, h - ROOF))
    s.add_sockets(w, 1, y=back_y)
    s.add_top_studs(stud_offsets(w), [back_y], h)
    s.hollow_top(w, front_ys, h, section([(-y, h), (back, 1.6)], 1.3 - y, back))
    if d == 3:
        s.cuts += [cylinder(x, 0, STUD_R, -1, 1.6) for x in stud_offsets(w)]  # space for studs below the flat slope
        if w == 2:  # walls between the open studs
            s.cavity_solids += [box(*sorted((a * 4.5, a * 3.5)), -6, -2, 0, h) for a in (-1, 1)] + [box(-2, 2, b - .5, b + .5, 0, h) for b in front_ys]
    return s


def tall_inverted_slope(w, d, h):
    """A tall part with a slanted front, which is open at the back. Only its back row sits on studs."""
    y, floor, roof = half_size(d), 2 * PLATE, h - ROOF
    foot = [(WALL, -1), (y - WALL, -1), (y - WALL, floor - ROOF), (WALL, floor - ROOF)]
    s = from_side(w, [(GAP, 0), (y, 0), (y, h), (-y, h), (-y, roof)], foot, [(.2, floor), (y + 1, floor), (y + 1, roof), (WALL - y, roof)])
    s.cavity_solids += [cylinder(0, z, 1.6, -9, y, 'y') for z in (12.8, 20.8)]
    s.sockets.append(((0, 4, 0), UP, False))
    s.add_top_studs([0], stud_offsets(d), h, hollow=True)
    return s


def double_inverted_slope(w, d, h):
    """A plate between two slanted rows of studs, which are two plates higher."""
    s, x, y = Shape(), half_size(w), half_size(d)
    edge = y + GAP - PITCH  # of the plate
    wing = [(edge, 0), (y, h - 1.6), (y, h), (edge, h)]
    s.solids.append(prism(mirrored([*wing, (edge, PLATE)]), 'x', -x, x))
    s.occupied.append((-x, x, -edge, edge, 0, PLATE))
    s.occupied += [(-x, x, *sorted((side * a, side * b)), low, high) for a, b, low, high in slices(wing) for side in (-1, 1)]
    s.cavity.append(box(WALL - x, x - WALL, WALL - edge, edge - WALL, -1, PLATE - ROOF))
    s.add_sockets(w, d - 2)
    s.cavity_solids += [box(-.8, .8, *sorted((side * 2.8, side * 9)), -2, 9) for side in (-1, 1)]
    s.add_top_studs(stud_offsets(w), stud_offsets(d - 2), PLATE)
    floor = [(edge + .8, 2.4), (y - .8, h - .8)]
    s.hollow_top(w, [edge + 4], h, floor)
    s.hollow_top(w, [-edge - 4], h, [(-a, b) for a, b in floor[::-1]])
    return s
