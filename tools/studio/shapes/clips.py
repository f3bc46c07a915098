"""Clips, handles and bars."""
import math

from .bricks import brick
from .outlines import circle, mirrored, repeat, slices
from .round_parts import round_brick
from .shape import PITCH, PLATE, ROOF, STUD_R, Shape, UP, WALL, block, cylinder_boxes, half_size, stud_offsets
from .solids import ball, box, cylinder, prism, revolve, turned


def on_end(w, d, h, kind, *options):
    """A part of another kind, turned so that its front is on the right."""
    s = globals()[kind](d, w, h, *options)
    def turn(point):
        return -point[1], point[0], point[2]
    for solids in (s.solids, s.cavity, s.cavity_solids, s.cuts, s.uncarved):
        solids[:] = [([turn(p) for p in points], faces) for points, faces in solids]
    s.occupied = [(-y1, -y0, x0, x1, z0, z1) for x0, x1, y0, y1, z0, z1 in s.occupied]
    for places in (s.studs, s.sockets):
        places[:] = [(turn(p), turn(direction), is_hollow) for p, direction, is_hollow in places]
    for places in (s.bars, s.holes):
        places[:] = [(kinds, turn(a), turn(b)) for kinds, a, b in places]
    return s


def open_clip():
    """Returns the side view of a clip that opens upwards, around the middle of its bar."""
    outer, inner = [circle(0, 0, r, math.pi / 2 + opening, math.tau - 2 * opening, 24) for r, opening in ((3, 1.01), (1.6, 1.18))]
    return [*outer, (1.6, 1.6), *inner[::-1], (-1.6, 1.6)]


def side_clips(w, d, h, count='1'):
    """A plate with one or two clips for a horizontal bar, half a stud in front of its edge."""
    s, y, z = brick(w, d, h), -(d + 1) * PITCH / 2, 2.4
    for x in ([0] if count == '1' else [-4, 4]):
        ends = x - 1.6, x + 1.6
        s.solids.append(prism([(y - b, z + a) for a, b in open_clip()], 'x', *ends))
        s.add_box(*ends, y + 1.7, y + 4.5, 0, h)
        s.occupied += [(*ends, y - 1.6, y + 1, z + 1.6, z + 3), (*ends, y - 1.6, y + 1, z - 3, z - 1.6)]
        s.holes.append((('bar',), (ends[0], y, z), (ends[1], y, z)))
    return s


def top_clip(w, d, h):
    """A tile with a clip on top, or a plate if it has space for a stud."""
    s, z = block(w, d, h), h + 2.4
    if w == 1:
        s.solids.append(prism([(a, z + b) for a, b in open_clip()], 'y', -1.6, 1.6))
        s.occupied += [(-2, 2, -1.6, 1.6, h, z - 1.6), (-3, -1.6, -1.6, 1.6, z - 1, z + 1.6), (1.6, 3, -1.6, 1.6, z - 1, z + 1.6)]
        s.holes.append((('bar',), (0, -1.6, z), (0, 1.6, z)))
        return s
    s.add_stud(-4, 0, h)
    s.add_box(.8, 7.2, -1.6, 1.6, h - 1, z + 1.6)
    s.cuts += [cylinder(4, z, 1.6, -9, 9, 'y'), box(2.5, 5.5, -9, 9, z, 9), box(3.4, 4.6, -9, 9, h, z)]
    s.cuts += [box(0, 9, *sorted((side * 1.6, side * 9)), h - .4, 9) for side in (-1, 1)] + [box(7.2, 9, -9, 9, 1.6, 9)]
    s.holes.append((('bar',), (4, -1.6, z), (4, 1.6, z)))
    return s


def add_upright_clip(s, half, bottom, top):
    """Adds a clip for an upright bar, one stud in front of the middle. `half`: points (x, y) of its right side."""
    s.solids.append(prism(mirrored(half), 'z', bottom, top))
    s.holes.append((('bar',), (0, -PITCH, bottom), (0, -PITCH, top)))
    s.occupied += [(-1.9, 1.9, -6.4, -4, bottom, top), (-3, -1.6, -9.6, -6.4, bottom, top), (1.6, 3, -9.6, -6.4, bottom, top)]


def clip_plate(w, d, h):
    """A plate with a clip for an upright bar, one stud in front of its middle."""
    s = brick(w, d, h)
    add_upright_clip(s, [(1.9, -3.5), (1.9, -5.2), (2.2, -5.8), (2.8, -6.8), (3, -7.6), (3, -9.6)], 0, h)
    s.cavity += [cylinder(0, -PITCH, 1.6, -1, 9), box(-1.5, 1.5, -11, -PITCH, -1, 9)]
    return s


def clip_brick(w, d, h):
    """A brick with a clip for an upright bar, one stud in front of its middle."""
    s, low, high = block(w, d, h), PLATE, 2 * PLATE
    s.add_top_studs(stud_offsets(w), [0], h, hollow=w == 1)
    add_upright_clip(s, [(1.9, -3.5), (1.9, -5.3), (2.6, -6.4), (3, -7.4), (3, -8.5), (2.7, -9.6)], low, high)
    s.cuts += [cylinder(0, -PITCH, 1.6, low - 1, high + 1), box(-1.5, 1.5, -11, -PITCH, low - 1, high + 1)]
    if w == 2:
        s.cuts.append(box(-.6, .6, -PITCH, -4, low - 1, high + 1))
    return s


def clip_tile(w, d, h):
    """A tile with two clips for a horizontal bar, half a stud behind its back edge."""
    s, y, middle, r = block(w, d, h), half_size(d), 2.4, 3
    bar_y = d * PITCH / 2 + 4
    jaws = circle(bar_y, middle, r, math.acos(1.6 / r), math.tau - 2 * math.acos(1.6 / r), 24)
    for x in stud_offsets(w):
        ends = (x - 1.6, x + 1.6)
        s.solids += [prism(jaws, 'x', *ends), box(*ends, y - .5, bar_y - 1, 0, h)]
        s.occupied += [(*ends, y, bar_y - 1.6, 0, h), (*ends, bar_y - 1.6, bar_y + 1.6, -.5, .8), (*ends, bar_y - 1.6, bar_y + 1.6, 4, 5.3)]
        s.holes.append((('bar',), (ends[0], bar_y, middle), (ends[1], bar_y, middle)))
    s.solids.append(box(-4, 4, y - .5, y + 1.3, 2.4, h))
    s.cavity += [cylinder(bar_y, middle, 1.6, -9, 9, 'x'), box(-9, 9, bar_y, bar_y + 9, middle - 1.6, middle + 1.6)]
    return s


def handle_plate(w, d, h, back='straight'):
    """A plate with a bar between two discs, half a stud in front of its edge. `back`: "straight" or "round"."""
    s, x, y = brick(w, d, h), half_size(w), -(d + 1) * PITCH / 2
    if back == 'round':
        s.solids[0], s.cavity[0] = [prism([*circle(0, 0, x - wall, 0, math.pi, 20), (wall - x, wall - x), (x - wall, wall - x)], 'z', -wall, top) for wall, top in ((0, h), (WALL, h - ROOF))]
        s.occupied = [(-x, x, -x, 0, 0, h), *cylinder_boxes(x, 0, h)]
    for ends in ((-x, 2.3 - x), (x - 2.3, x)):
        s.solids += [box(*ends, y, y + 4.5, 0, h), cylinder(y, 2.4, 2.4, *ends, 'x')]
        s.occupied += [(*ends, y, y + 4, 0, h), (*ends, y - 2, y + 2, .4, 4.4)]
    s.add_bar('bar', (2.2 - x, y, 2.4), (x - 2.2, y, 2.4))
    return s


def handle_brick(w, d, h):
    """A brick with an upright bar, one stud in front of its middle."""
    s = brick(w, d, h)
    s.solids.append(box(-1.6, 1.6, -PITCH, -3.5, PLATE, 2 * PLATE))
    s.occupied.append((-1.6, 1.6, -PITCH, -4, PLATE, 2 * PLATE))
    s.add_bar('bar', (0, -PITCH, 0), (0, -PITCH, h))
    return s


def handle_tile(w, d, h):
    """A tile with a bar between two walls, above its back."""
    s, x, y, r = block(w, d, PLATE), half_size(w), half_size(d), 1.6
    side_view = [(-y, 0), (y, 0), *circle(y - r, h - r, r, 0, math.pi * 5 / 6, 8), (-y, PLATE)]
    for ends in ((-x, -6.4), (6.4, x)):
        s.solids.append(prism(side_view, 'x', *ends))
        s.occupied += [(*ends, *area) for area in slices(side_view)]
    s.add_bar('bar', (-6.5, y - r, h - r), (6.5, y - r, h - r), r - .05)  # equal radii would spoil the mesh
    return s


def ring_plate(w, d, h):
    """A plate with a short tube for a bar, one stud in front of its middle."""
    s, y, z = brick(w, d, h), -PITCH, 2.4
    s.solids += [cylinder(y, z, r, -x, x, 'x') for r, x in ((3.2, 1.6), (2.4, 3.2))] + [box(-1.2, 1.2, y + 2, -3.5, 0, h)]
    s.cuts.append(cylinder(y, z, 1.6, -9, 9, 'x'))
    s.holes.append((('bar',), (-3.2, y, z), (3.2, y, z)))
    s.occupied += [(-3.2, 3.2, y - 1.7, y + 1.7, z - 1.7, z + 1.7), (-1.2, 1.2, y, -4, 0, h)]
    return s


def arm_plate(w, d, h):
    """A plate with an upright bar in front of it."""
    s, y, r = brick(w, d, h), -PITCH, 1.6
    s.uncarved += [cylinder(0, r, r, y, -3.5, 'y'), ball(y, r, r)]
    s.add_bar('bar', (0, y, r), (0, y, 3 * PLATE))
    s.occupied.append((-1.2, 1.2, y, -4, .4, 2.8))
    return s


def bar_plate(w, d, h):
    """A small round plate with a bar to the right."""
    s, z = round_brick(w, d, h), 2.4
    s.studs.clear()
    s.add_stud(0, 0, h, hollow=True)
    s.add_bar('bar', (3, 0, z), (12, 0, z))
    s.uncarved.append(box(3, 6, -.9, .9, .2, z))
    s.cuts.append(prism([(3, h), (6.4, h), (7.2, 4), (7.2, 9), (3, 9)], 'y', -9, 9))
    s.cuts.append(cylinder(0, z, .8, 8, 13, 'x'))
    return s


def bar_tile(w, d, h):
    """A small round tile with a hollow bar on top, which ends at height `h`."""
    s, r = Shape(), half_size(w)
    s.solids.append(revolve([(0, 0), (r, 0), (r, PLATE), (1.6, PLATE), (1.6, h), (0, h)]))
    s.occupied += cylinder_boxes(r, 0, PLATE) + cylinder_boxes(1.6, PLATE, h)
    s.bars.append(('bar', (0, 0, PLATE), (0, 0, h)))
    s.add_stud_hole(PLATE / 2)
    s.cavity.append(cylinder(0, 0, .8, 0, h + 1))
    return s


def bar_part(w, d, h):
    """An upright bar."""
    s = Shape()
    s.add_bar('bar', (0, 0, 0), (0, 0, h))
    return s


def ringed_bar(w, d, h):
    """An upright bar with a ring near its lower end."""
    s = bar_part(w, d, h)
    s.solids.append(cylinder(0, 0, 2.4, 7.2, 10.2))
    s.occupied += cylinder_boxes(2.4, 7.2, 10.2)
    return s


def clip_bar(w, d, h):
    """A bar with a clip at its upper end."""
    s, middle, jaw = Shape(), 12.4, 9.8
    s.solids.append(revolve([(0, 0), (.8, .1), (1.35, .4), (1.6, .8), (1.6, jaw - .4), (1.2, jaw + .2), (0, jaw + .2)]))
    half = [(4, jaw), (4, middle), (1.8, h - .2), (1.4, h), *circle(0, middle, 1.6, .55, -1.75, 8), (.4, jaw + .6)]
    s.solids += [prism(mirrored(half), 'y', -1.6, 1.6), prism([(1.4, 8.4), (2.9, jaw + .2), (-2.9, jaw + .2), (-1.4, 8.4)], 'y', -.7, .7)]
    s.cuts.append(cylinder(0, 7.2, .8, -9, .4, 'y'))
    s.bars.append(('bar', (0, 0, 0), (0, 0, 8.6)))
    s.holes.append((('bar',), (0, -1.6, middle), (0, 1.6, middle)))
    s.occupied += cylinder_boxes(1.6, 0, jaw) + [(*sorted((side * 1.7, side * 3.8)), -1.6, 1.6, jaw, 13) for side in (-1, 1)]
    return s


def clip_holder(w, d, h):
    """A short tube for a bar, with a clip on top."""
    s, middle = Shape(), h - 1.6
    s.solids.append(prism(repeat([(2.5, -1.35), (2.75, 0), (2.5, 1.35), (1.7, 2.5), (-1.7, 2.5)], 2), 'z', 0, 8))
    half = [(1.7, 7.5), (1.7, middle - 2.6), *circle(0, middle, 3, -.95, 1.52, 8), (1.6, h), *circle(0, middle, 1.6, 0, -math.pi / 2, 8)]
    s.solids.append(prism(mirrored(half), 'y', -1.6, 1.6))
    s.cuts.append(cylinder(0, 0, 1.6, -1, 4))
    s.holes += [(('bar',), (0, 0, 0), (0, 0, 4)), (('bar',), (0, -1.6, middle), (0, 1.6, middle))]
    s.occupied += cylinder_boxes(2.7, 0, 8) + [(-1.6, 1.6, -1.6, 1.6, 8, middle - 1.6)]
    s.occupied += [(*sorted((side * 1.7, side * 2.9)), -1.6, 1.6, middle - 1.4, h) for side in (-1, 1)]
    return s


def antenna(w, d, h):
    """A thin bar with a foot that sits on a stud."""
    s = Shape()
    s.solids.append(revolve([(0, 0), (3.2, 0), (3.2, 3.2), (2.4, 3.2), (2.4, 4.8), (1.6, 4.8), (1.6, h - 1.4), (1.1, h - .4), (0, h)]))
    s.cuts += [cylinder(0, 0, STUD_R, -1, 1.7), cylinder(0, 0, 1.2, -1, 3.2)]
    s.bars.append(('bar', (0, 0, 4.8), (0, 0, h)))
    s.occupied += cylinder_boxes(3, 0, 3) + cylinder_boxes(1.6, 3, h)
    s.sockets.append(((0, 0, 0), UP, False))
    return s


def lever(w, d, h):
    """A round base with a stick that leans back and ends in a ball."""
    s, r, pivot, length, lean = Shape(), 3.2, 3.2, 13.6, 15
    dome = [(r * math.cos(math.pi * i / 16), 2.4 + r * math.sin(math.pi * i / 16)) for i in range(8)]
    ball = [(1.6 * math.sin(math.pi * i / 12), pivot + length - 1.6 * math.cos(math.pi * i / 12)) for i in range(13)]
    s.solids.append(revolve([(0, 0), (r, 0), *dome, (0, 2.4 + r)]))
    s.cuts += [cylinder(0, 0, STUD_R, -1, 2.4), box(-.8, .8, -9, 9, pivot, 9)]
    stick = [cylinder(0, 0, .8, pivot, pivot + length - 1.4), revolve([(0, ball[0][1]), *ball[1:-1], (0, ball[-1][1])])]
    s.uncarved += [cylinder(0, pivot, 1.6, -.75, .75, 'x'), *(turned(solid, 'x', -lean, (0, 0, pivot)) for solid in stick)]
    s.occupied += cylinder_boxes(3, 0, 4)
    for z in range(4, 18, 2):
        y = (z + 1 - pivot) * math.tan(math.radians(lean))
        s.occupied.append((-.8, .8, y - .8, y + .8, z, z + 2))
    s.sockets.append(((0, 0, 0), UP, False))
    return s


def flag(w, d, h):
    """A flag that narrows towards the back, with two clips for an upright bar at its front."""
    s, pole, top = Shape(), -PITCH, h / 2 - .8
    s.solids.append(prism([(-4, 0), (12, 0), (12, top), (-4, h)], 'x', -.8, .8))
    s.occupied += [(-.8, .8, *area) for area in slices([(-4, 0), (12, 0), (12, top), (-4, h)])]
    half = [(.8, -3.9), (2.2, pole + .9), (2.4, pole), (2.2, pole - 1.6), (1.4, pole - 1.6), *circle(0, pole, 1.6, 0, math.pi / 2, 8)]
    for z in (0, h - PLATE):
        s.solids.append(prism(mirrored(half), 'z', z, z + PLATE))
        s.holes.append((('bar',), (0, pole, z), (0, pole, z + PLATE)))
        s.occupied += [(-1, 1, pole + 1.6, -4, z, z + PLATE), (1.6, 2.4, pole - 1.6, pole + 1, z, z + PLATE), (-2.4, -1.6, pole - 1.6, pole + 1, z, z + PLATE)]
    return s
