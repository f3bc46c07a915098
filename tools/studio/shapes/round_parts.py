"""Round bricks, plates and tiles, cones and dishes."""
import math

from .outlines import axle_hole, circle, mirrored, quarter_arc, repeat, slices
from .shape import PITCH, PLATE, ROOF, STUD_H, STUD_R, Shape, TUBE_R, UP, WALL, cylinder_boxes, half_size, stud_offsets, tube_offsets
from .solids import box, cylinder, prism, revolve, strip, tube, turned


def add_four_studs(s, z, top_r):
    """Adds four studs to a round top of radius `top_r`. They are slightly too small and too close together, and
    their outer sides are cut off, to leave space for its rounded edge."""
    r = STUD_R - .05
    for x in (-3.85, 3.85):
        for y in (-3.85, 3.85):
            s.add_stud(x, y, z)
            outline = [(a, b, min(1, (top_r - .34) / math.hypot(a, b))) for a, b in circle(x, y, r)]
            s.solids[-1] = prism([(a * k, b * k) for a, b, k in outline], 'z', z - .4, z + STUD_H)


def webs(start, end, width, bottom):
    """Four walls around the middle, which begin at height `bottom`."""
    return [strip(start * x, start * y, end * x, end * y, width, bottom, 30) for x, y in ((1, 0), (0, 1), (-1, 0), (0, -1))]


def add_round_underside(s, w, room, tube_reach=None):
    """Hollows out a round part that is at least two studs wide. `room`: outline (radius, height) of the space in
    it; `tube_reach`: radius within which there are tubes."""
    r = half_size(w)
    s.cavity.append(revolve([(0, room[0][1]), *room, (0, room[-1][1])], n=64))
    if w == 2:
        for i in range(4):  # gaps in the wall for the corners of a square part below
            s.cuts.append(turned(prism([(6.4, .5), (6.4, 6.4), (.5, 6.4), (3.2, 3.2)], 'z', -2, PLATE / 2), 'z', 90 * i))
    gap_start = {4: 11.3, 6: 21.5}.get(w)
    for x in stud_offsets(w):
        for y in stud_offsets(w):
            distance = math.hypot(x, y)
            if distance - STUD_R < r - 1.2:
                s.sockets.append(((x, y, 0), UP, False))
                if gap_start and distance + STUD_R > r:  # the stud lies partly below the wall, which has a gap there
                    s.cuts.append(strip(x * gap_start / distance, y * gap_start / distance, x * 1.5, y * 1.5, 2 * STUD_R, -3, PLATE / 2))
    for x in tube_offsets(w):
        for y in tube_offsets(w):
            if math.hypot(x, y) + TUBE_R < (tube_reach or r - 1.2):
                s.cavity_solids.append(tube(x, y, TUBE_R, STUD_R, -2.5, 30))
                s.sockets.append(((x, y, 0), UP, False))


def disc_on_foot(h, foot=2.0, r=half_size(1)):
    """A small round part whose foot fits between studs. `foot`: its height."""
    s = Shape()
    s.solids.append(revolve([(0, 0), (3.2, 0), (3.2, foot), (r, foot), (r, h), (0, h)]))
    s.occupied += cylinder_boxes(3.2, 0, foot) + cylinder_boxes(r, foot, h)
    return s


def round_brick(w, d, h):
    if w == 1:
        s = disc_on_foot(h)
        s.add_stud_hole(2 if h == PLATE else h - 1.6)
        if h == PLATE:
            s.add_stud(0, 0, h)
        else:
            s.add_open_stud(h)
        return s
    s, r = Shape(), half_size(w)
    s.solids.append(revolve([(0, 0), (r, 0), (r, h), (0, h)], n=64))
    s.occupied += cylinder_boxes(r, 0, h)
    add_round_underside(s, w, [(r - WALL, -1), (r - WALL, h - ROOF)])
    if w == 2:
        add_four_studs(s, h, r)
        s.cavity_solids = [cylinder(0, 0, TUBE_R, -2, 30)]
        s.cuts += [cylinder(0, 0, STUD_R, -3, STUD_H), prism(axle_hole(), 'z', -1, 30)]
        s.holes.append((('axle',), (0, 0, 0), (0, 0, h)))
    else:
        for x in stud_offsets(w):
            s.add_top_studs([x], [y for y in stud_offsets(w) if math.hypot(x, y) + STUD_R < r], h)
        s.add_plain_hole(0, 0, 0, h)
    return s


def ribbed_round_brick(w, d, h):
    """A round brick with upright ribs. Below, it has gaps for studs."""
    s, r, count = round_brick(w, d, h), half_size(w), 28
    s.solids[0] = cylinder(0, 0, r - .8, 0, h)
    for i in range(count):
        bottom = 0 if i % 7 in (6, 0, 1) else PLATE / 2
        s.uncarved.append(turned(prism([(r - 1, -.6), (r, -.28), (r, .28), (r - 1, .6)], 'z', bottom, h - .01), 'z', 360 * i / count))
    s.cavity[1:] = [strip(x, y, 2 * x, 2 * y, 5, -1, PLATE / 2) for x in (-4, 4) for y in (-4, 4)]
    s.cavity_solids += webs(2.8, 7, .8, 5.4)
    s.cuts.append(cylinder(0, 0, STUD_R, -3, PLATE))
    return s


def boxes_in(side):
    """Returns boxes that approximate a round part from inside. `side`: points (radius, height)."""
    return [area for _, r, low, high in slices(mirrored(side)) for area in cylinder_boxes(r, low, high)]


def cone(w, d, h):
    s, r = Shape(), half_size(w)
    tip, foot = {1: (2.4, 2.0), 2: (4.0, 1.6), 4: (8.0, 1.6)}[w]
    side = [(r, foot), (tip, h)]
    s.occupied += boxes_in(side)
    if w == 1:
        s.solids.append(revolve([(0, 0), (3.2, 0), (3.2, foot), *side, (0, h)]))
        s.occupied += cylinder_boxes(3.2, 0, foot)
        s.add_stud_hole(h / 2)
        s.add_open_stud(h)
        return s
    s.solids.append(revolve([(0, 0), (r, 0), *side, (0, h)], n=64))
    s.occupied += cylinder_boxes(r, 0, foot)
    wall = WALL if w == 2 else .9
    add_round_underside(s, w, [(r - wall, -1), (r - wall, foot), (tip - .8, h - 1.6)], r - 3)
    if w == 2:
        s.add_open_stud(h)
    else:
        add_four_studs(s, h, tip)
        s.cavity_solids += webs(2.8, 5.2, 1.6, 1.6)
        s.cuts.append(prism(axle_hole(), 'z', -1, 30))
        s.holes.append((('axle',), (0, 0, 12.8), (0, 0, h)))
    return s


def dome(w, d, h):
    """A round brick with a dome and one stud on top."""
    s, r = Shape(), half_size(w)
    bowl = quarter_arc(r, 3.2, 4.8, h - 3.2)
    s.solids.append(revolve([(0, 0), (r, 0), *bowl, (0, h)], n=64))
    s.occupied += cylinder_boxes(r, 0, 3.2) + boxes_in(bowl)
    add_round_underside(s, w, [(r - WALL, -1), *quarter_arc(r - WALL, 3.2, 3.2, h - 4.8)])
    s.cavity_solids += webs(2.8, 7, 1.2, 3.2)
    s.add_open_stud(h)
    return s


def dish(w, d, h):
    """A shallow bowl that lies upside down, with a stud on top."""
    s, r = Shape(), half_size(w)
    if w == 2:
        outer = [(r, 0), (r, 1), (6.4, 1.9), (4.8, 2.5), (2.4, h)]
        inner = [(r - .1, -.1), (6.4, .9), (3.2, 2.1)]
    else:
        outer = [(r, 0), (r, 3.2), (11.8, 4.8), (8.8, 5.6), (4, h)]
        inner = [(r - 1.6, -.1), (r - 1.6, 1.9), (10.6, 3.4), (7.9, 4.1), (3.6, 4.8)]
    s.solids.append(revolve([(0, 0), *outer, (0, h)], n=64))
    s.cavity.append(revolve([(0, inner[0][1]), *inner, (0, inner[-1][1])], n=64))
    s.cavity_solids.append(tube(0, 0, 3.2, STUD_R, -1, 30))
    s.sockets.append(((0, 0, 0), UP, False))
    s.occupied += cylinder_boxes(3.2, 0, h)
    s.occupied += cylinder_boxes(outer[-2][0], inner[-1][1], outer[-2][1])
    rim, side = inner[1][0], r * .3
    s.occupied += [(*area, .3, outer[1][1]) for area in ((-side, side, -r, -rim), (-side, side, rim, r), (-r, -rim, -side, side), (rim, r, -side, side))]
    if w == 2:
        s.add_open_stud(h)
    else:
        s.add_stud(0, 0, h)
    return s


def round_tile(w, d, h):
    s, r = Shape(), half_size(w)
    s.solids.append(revolve([(0, 0), (r - .4, 0), (r - .4, .4), (r, .4), (r, h), (0, h)], n=64))
    s.occupied += cylinder_boxes(r, 0, h)
    if w == 1:
        s.add_stud_hole(PLATE / 2)
    else:
        add_round_underside(s, w, [(r - WALL, -1), (r - WALL, PLATE / 2)])
    return s


def eye(w, d, h):
    """A round tile with a printed pupil and a highlight."""
    s, r = round_tile(w, d, h), half_size(w) * .68
    s.black.append(cylinder(0, 0, r, h - .2, h + .1))
    s.uncarved.append(cylinder(r * .4, r * .4, r * .27, h - .1, h + .18))
    return s


def round_jumper(w, d, h):
    """A round tile with one stud in its middle."""
    s = round_tile(w, d, h)
    s.add_open_stud(h)
    return s


def ring_tile(w, d, h):
    """A round tile with a hole for a pin."""
    s = round_tile(w, d, h)
    s.add_plain_hole(0, 0, 0, h)
    return s


def skid(w, d, h):
    """A shallow bowl with four hollow studs, which slides on its round underside."""
    s, r = Shape(), half_size(w)
    bowl = [(x, 15 - math.sqrt(225 - x * x)) for x in (.5, 2, 3.5, 5, 6.5, r)]
    s.solids.append(revolve([(0, 0), *bowl, (r, 2.75), (r - .4, 2.75), (r - .4, h), (0, h)], n=64))
    s.cavity.append(revolve([(0, 1.3), (2.4, 1.3), (5, 1.9), (r - 1.4, 2.8), (r - 1.4, h + 1), (0, h + 1)], n=64))
    s.occupied += cylinder_boxes(5, .9, h) + cylinder_boxes(r, 2.3, h)
    for x in (-4, 4):
        for y in (-4, 4):
            s.cavity_solids.append(cylinder(x, y, STUD_R, -1, 30))
            s.add_stud(x, y, h, hollow=True, hole_depth=0)
    return s


def swirl(w, d, h):
    """A small round plate with a whipped top, which is hollow."""
    s, n = disc_on_foot(PLATE, 2.2), 8
    s.occupied += cylinder_boxes(3, PLATE, 5) + cylinder_boxes(1.5, 5, 6.6)
    s.add_stud_hole(2.2)
    s.cavity.append(cylinder(0, 0, 2, 0, 9))
    # Height, reach of the ridges and of the grooves between them, and how far they are turned: first inside, from
    # the ceiling down, then outside up to the tip.
    layers = [(6, 1, 1, 90), (4.4, 2, 2, 90), (3, 2, 2, 90), (3, 3.8, 3.5, 90), (4.2, 3.6, 3.2, 99), (5, 3.3, 2.8, 104), (5.8, 2.75, 2.1, 112), (6.6, 1.8, 1.25, 125), (h, .6, .4, 135)]
    points = []
    for z, ridge, groove, turn in layers:
        corners = [(reach * math.cos(math.radians(a)), reach * math.sin(math.radians(a))) for reach, a in ((ridge, turn), (groove, turn + 30))]
        points += [(x, y, z) for x, y in repeat(corners, n)]
    count = 2 * n
    faces = []
    for i in range(0, len(points) - count, count):
        for j in range(count):
            k = (j + 1) % count
            faces += [(i + j, i + k, i + count + j), (i + k, i + count + k, i + count + j)]
    s.uncarved.append((points, [tuple(range(count)), *faces, tuple(range(len(points) - count, len(points)))]))
    return s


def ring_sector(r, inner, margin, x, y):
    """Returns the outline of a quarter of a ring around (x, y), which lies at the front right of that point."""
    outer_end, inner_end = math.asin(margin / r), math.asin(margin / inner)
    return circle(x, y, r, outer_end - math.pi / 2, math.pi / 2 - 2 * outer_end, 20) + circle(x, y, inner, -inner_end, 2 * inner_end - math.pi / 2, 20)


def quarter_ring(w, d, h):
    """A quarter of a ring that is one stud wide, with its middle at the back left: a brick, or a tile if it is
    flat."""
    a, r, inner = half_size(w), 2 * half_size(w), (w - 1) * PITCH
    is_tile = h == PLATE
    s = Shape()
    s.solids.append(prism(ring_sector(r, inner, 0, -a, a), 'z', .4 if is_tile else 0, h))
    if is_tile:
        s.solids.append(prism(ring_sector(r - .4, inner + .4, .4, -a, a), 'z', 0, .5))
    s.cavity.append(prism(ring_sector(r - WALL, inner + WALL, WALL, -a, a), 'z', -1, h - ROOF))
    # Walls inside hold the studs below. The outer walls have gaps for studs that lie partly below them.
    if w == 2:
        held, covered, walls = [(-4, -4), (4, 4)], [(4, -4)], [(-1, -8, -1, 1.6), (-4, -1.6, -4, 0)]
        s.cavity.append(strip(2, -2, 6, -6, 5, -1, ROOF))
    else:
        held, covered, walls = [(-12, -12), (4, -4), (12, 12)], [(-4, -12), (12, 4), (-4, -4), (4, 4)], [(-9, -16, -9, -7), (1, -7.6, 1, -.4), (.4, -7, 7.6, -7)]
        s.cavity += [box(-6.4, -1.6, -16, 0, -1, ROOF), box(0, 16, 1.6, 6.4, -1, ROOF)]
    s.cavity_solids += [strip(*wall, 1.2, -2, 30) for ax, ay, bx, by in walls for wall in ((ax, ay, bx, by), (-ay, -ax, -by, -bx))]
    s.sockets += [((x, y, 0), UP, False) for x, y in held + covered]
    if not is_tile:
        for x, y in held:
            s.add_stud(x, y, h)
    for near in range(0, int(w) * 8, 2):  # distance from the middle
        left, right = [math.sqrt(max(reach ** 2 - y ** 2, 0)) for reach, y in ((inner, near), (r, near + 2))]
        if right - left > .5:
            s.occupied.append((left - a, right - a, a - near - 2, a - near, 0, h))
    return s
