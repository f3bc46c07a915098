"""Arches, windows, doors, panels and fences."""
import math

from .outlines import bow, circle, quarter_arc, rounding, section, slices
from .shape import GAP, PITCH, PLATE, ROOF, STUD_R, Shape, UP, WALL, block, cylinder_boxes, from_side, half_size, stud_offsets
from .solids import box, cylinder, prism, tube, turned

PANE_Y = -2  # middle of a pane in its frame


def arch(w, d, h):
    """An arch between two legs. It is hollow, with two thin sides."""
    s, x, y, reach = Shape(), half_size(w), half_size(d), (w - 2) * PITCH / 2 + GAP
    arc = bow(reach, 0, h - PLATE)
    s.solids.append(box(-x, x, -y, y, 0, h))
    s.cuts.append(prism([*arc, (reach, -1), (-reach, -1)], 'y', -9, 9))
    s.cavity.append(box(-reach, reach, WALL - y, y - WALL, -1, h - ROOF))
    s.occupied.append((-x, x, -y, y, h - ROOF, h))
    half = [(-x, 0), *arc[:13], (0, h), (-x, h)]
    for side in (-1, 1):
        s.occupied.append((*sorted((side * reach, side * x)), -y, y, 0, h))
        s.occupied += [(*sorted((side * a, side * b)), *ys, low, high) for a, b, low, high in slices(half) for ys in ((-y, WALL - y), (y - WALL, y))]
        leg = side * (w - 1) * PITCH / 2
        s.cavity.append(box(leg - STUD_R, leg + STUD_R, WALL - y, y - WALL, -1, h - ROOF))
        s.sockets.append(((leg, 0, 0), UP, False))
    s.add_top_studs(stud_offsets(w), [0], h)
    return s


def curved_arch(w, d, h):
    """An arch with a round top. It has a leg at the front and a stud at the back."""
    y, bottom, top = half_size(d), 4 * PLATE, 5 * PLATE
    def arc(r, z, end, height):
        return [(-a, b) for a, b in quarter_arc(r, z, r + end, height)]
    ceiling = arc(y - WALL, 3.2, 4, h - 3.2 - ROOF)
    leg_room = [(WALL - y, -1), (-4 - WALL, -1), *section(ceiling, WALL - y, -4 - WALL)[::-1]]
    arch_room = [(-4, 4), (4 - WALL, 4), *section(ceiling, -4, 4 - WALL)[::-1]]
    back_room = [(4, bottom - 1), (y - WALL, bottom - 1), (y - WALL, top - ROOF), (4, top - ROOF)]
    s = from_side(w, [(-y, 0), (-4, 0), *arc(4, 4.8, 4, PITCH), (y, bottom), (y, top), (4, top), *arc(y, 3.2, 4, h - 3.2)[::-1]], leg_room, arch_room, back_room)
    s.sockets += [((0, -PITCH, 0), UP, False), ((0, PITCH, bottom), UP, False)]
    s.add_stud(0, PITCH, top)
    return s


def frame(w, d, h):
    """The frame of a window or door. The pane is inserted from the front."""
    s, x, y = block(w, d, PLATE), half_size(w), half_size(d)
    rim, stop = (1.1, -1) if w == 2 else (1.5, -.2)
    back_rim = rim + .8  # the pane rests against it, at y = `stop`
    s.solids.append(box(-x, x, -y, y, 0, h))
    s.cuts += [box(rim - x, x - rim, -9, stop, PLATE, h - rim), box(back_rim - x, x - back_rim, stop - 1, 9, PLATE, h - back_rim)]
    s.occupied += [(-x, rim - x, -y, y, 0, h), (x - rim, x, -y, y, 0, h), (-x, x, -y, y, h - rim, h)]
    s.add_top_studs(stud_offsets(w), [0], h, hollow=True)
    if w == 2:  # the hole for the pane's knobs takes the place of the pin
        s.cavity_solids.clear()
        s.sockets.pop()
    s.cuts += [cylinder(c, PANE_Y, 1, -1, h + 9) for c in ([0] if w == 2 else [-12.8, 12.8])]
    s.holes.append(((f'pane {w} {h:.0f}',), (0, PANE_Y, h / 2), (0, PANE_Y + 1, h / 2)))
    return s


def add_pane(s, w, h, x):
    """Adds a pane of half width `x` that fits into a frame."""
    s.add_box(-x, x, PANE_Y - .8, PANE_Y + .8, PLATE + .1, h - 1.7)
    s.bars.append((f'pane {w} {h:.0f}', (0, PANE_Y, h / 2), (0, PANE_Y + 1, h / 2)))


def pane(w, d, h):
    """The glass of a frame, with the same size and position. It turns on knobs."""
    s = Shape()
    add_pane(s, w, h, 6.6 if w == 2 else 14.4)
    if w == 2:
        s.solids += [cylinder(0, z, .8, PANE_Y - .8, PANE_Y + .8, 'y') for z in (PLATE + .2, h - 1.8)]
    else:
        for side in (-1, 1):  # Nearer to the upper edge, rounding both would leave black gaps.
            s.solids += [cylinder(PANE_Y, h - 3.5, r, *sorted((side * 11.4, side * end)), 'x') for r, end in ((1.6, 14.4), (.7, 14.8))]
            s.solids.append(box(*sorted((side * 13.4, side * 14.4)), PANE_Y - 1.5, PANE_Y + 1.5, h - 6.4, h - 3.5))
    return s


def door(w, d, h):
    """A door with a ring as handle, with the size and position of its frame."""
    s, middle = Shape(), h / 2 + .8
    add_pane(s, w, h, 14)
    for z in (PLATE + .1, h - 3.8):
        s.solids += [cylinder(-12.8, PANE_Y, 1.5, z, z + 2.1), box(-12.8, -9.8, PANE_Y - 1.5, PANE_Y + 1.5, z, z + 2.1)]
    s.add_box(6, 14, PANE_Y - 1.5, PANE_Y + 1.5, middle - 4, middle + 4)
    s.solids.append(turned(tube(10, PANE_Y, 2.4, 1.6, middle - 3.1, middle + 3.1), 'x', 90, (0, PANE_Y, middle)))
    s.occupied.append((8, 12, PANE_Y - 3.1, PANE_Y + 3.1, middle - 2, middle + 2))
    return s


def windscreen(w, d, h):
    """A slanted pane with sides, which is open at the back and has a stud at each end."""
    s, x, y, thickness, r = Shape(), half_size(w), half_size(d), 1.6, 4

    def rounded(margin, z0, z1, lean=.5):
        """A box with round front corners that leans backwards, within `margin` of the outside."""
        corners = circle(r - x, r - y, r - margin, math.pi, math.pi / 2, 8) + circle(x - r, r - y, r - margin, -math.pi / 2, math.pi / 2, 8)
        points, faces = prism([(margin - x, 9), *corners, (x - margin, 9)], 'z', z0, z1)
        return [(a, b + (c - PLATE) * lean, c) for a, b, c in points], faces

    def gap(right_edge, z0, z1):
        return prism(right_edge + [(-a, b) for a, b in right_edge[::-1]], 'z', z0, z1)

    s.solids += [rounded(0, 0, PLATE, 0), rounded(0, PLATE, h)]
    s.cavity.append(box(WALL - x, x - WALL, WALL - y, y - WALL, -1, PLATE - ROOF))
    s.cavity_solids.append(box(-9.6, 9.6, -1.6, 9, -2, 9))
    s.cuts += [rounded(thickness, PLATE, h - thickness), box(-99, 99, y, 99, -9, 99),
               gap([(8, 0), *circle(8, 8, 4, -math.pi / 2, math.pi / 2, 8), (12, 9)], -1, PLATE + 1),
               gap([(8, thickness), *circle(12, 4, 4, math.pi, -math.pi / 2, 8), (12, 9)], h - 3, h + 1)]
    s.occupied.append((-x, x, -y, 0, 0, PLATE))
    for front, _, low, high in slices([(-y, PLATE), (y, PLATE), (y, h), (0, h)]):
        s.occupied += [(2 - x, x - 2, front, front + thickness, low, high), (-x, thickness - x, front, y, low, high), (x - thickness, x, front, y, low, high)]
    s.add_sockets(w, 1, y=-4)
    for end in (-12, 12):
        s.add_stud(end, 4, h, hollow=True)
        s.sockets.append(((end, 4, 0), UP, False))
        s.occupied += [(end - 3, end + 3, 1, y, 0, PLATE), (end - 3, end + 3, 1, y, h - thickness, h)]
    return s


def panel(w, d, h):
    """A plate with a thin wall along its back."""
    s, x, y, thickness = block(w, d, PLATE), half_size(w), half_size(d), 1.5
    s.add_box(-x, x, y - thickness, y, 0, h)
    if h > 10:  # tall panels have studs on top and supports at the sides
        s.add_box(-x, x, -y, y, h - thickness, h)
        for a in (-x, x - thickness):
            s.add_box(a, a + thickness, .9, y, 0, h)
        s.add_top_studs(stud_offsets(w), [0], h, hollow=True)
    return s


def walled_panel(w, d, h, *sides):
    """A low panel with more walls, on the left or on both sides. Their free upper corners are round."""
    s, x, y, thickness = panel(w, d, h), half_size(w), half_size(d), 1.5
    for a in [-x, x - thickness][:len(sides)]:
        s.add_box(a, a + thickness, -y, y, 0, h)
    s.cuts.append(prism(rounding(-y, h, .8), 'x', -99, 99))
    if len(sides) == 1:
        s.cuts.append(prism(rounding(x, h, .8), 'y', -9, 9))
    return s


def fence(w, d, h):
    """Round posts between a plate and a rail."""
    s, x, y, rail = block(w, d, PLATE), half_size(w), half_size(d), h - 1.6
    s.add_box(-x, x, -y, y, rail, h)
    for c in stud_offsets(w):
        s.solids += [cylinder(c, 0, 1.6, 3, rail + .2), cylinder(c, 0, STUD_R, 3, PLATE + 1.6)]
        s.occupied += cylinder_boxes(1.6, PLATE, rail, c)
        if abs(c) > x - PITCH:
            s.add_stud(c, 0, h, hollow=True)
        else:
            s.cuts.append(cylinder(c, 0, 1.6, h - .6, h + 1))
    return s
