"""Bricks, also with studs on their sides or patterns."""
from .shape import BACK, FRONT, GAP, LEFT, PIN_R, PITCH, RIGHT, ROOF, SIDE_STUD_HEIGHT, STUD_R, Shape, UP, WALL, block, half_size, outlined, stud_offsets, tube_offsets
from .solids import box, cylinder, prism


def brick(w, d, h):
    s = block(w, d, h)
    s.add_top_studs(stud_offsets(w), stud_offsets(d), h)
    return s


def ribbed_brick(w, d, h):
    """A brick with hollow studs. Below, ribs hold the studs instead of a pin."""
    s = block(w, d, h)
    s.add_top_studs(stud_offsets(w), [0], h, hollow=True)
    s.open_underside()
    s.add_ribs((-2, 2), .85, 1.4)
    return s


def corner(w, d, h):
    """An L-shaped part with studs at the back left, front left and front right."""
    a = half_size(w)
    s = outlined([(-a, -a), (a, -a), (a, -GAP), (-GAP, -GAP), (-GAP, a), (-a, a)], h)
    s.occupied += [(-a, a, -a, -GAP, 0, h), (-a, -GAP, -a, a, 0, h)]
    s.cavity_solids = [cylinder(0, -4, PIN_R, -1, 30), cylinder(-4, 0, PIN_R, -1, 30)]
    for x, y in ((-4, 4), (-4, -4), (4, -4)):
        s.add_stud(x, y, h)
        s.sockets.append(((x, y, 0), UP, False))
    return s


def side_studs(w, d, h, *sides):
    """A brick with additional studs on the given sides. With all four, its top stud is hollow, too."""
    s = block(w, d, h)
    for x in stud_offsets(w):
        s.add_stud(x, 0, h, hollow=len(sides) == 4, hole_depth=2)
    for side in sides:
        direction = {'front': FRONT, 'back': BACK, 'left': LEFT, 'right': RIGHT}[side]
        for offset in stud_offsets(w if direction[1] else d):
            x, y = direction[0] * w * PITCH / 2 or offset, direction[1] * d * PITCH / 2 or offset
            s.add_stud(x, y, SIDE_STUD_HEIGHT, direction, hollow=True, hole_depth=2)
    return s


def side_stud_rows(w, d, h):
    """A brick with two rows of studs on its front."""
    s = brick(w, d, h)
    s.open_underside()
    if w > 1:
        s.add_ribs((-2, 2), .6, 1.4)
    for x in stud_offsets(w):
        for z in (PITCH / 2, PITCH * 1.5):
            s.add_stud(x, -PITCH / 2, z, FRONT, hollow=True)
    return s


def headlight(w, d, h):
    """A brick whose front stud is set back above a lip. The opening in its back holds a stud."""
    s, a = Shape(), half_size(1)
    inner, face = a - WALL, 1.6 - PITCH / 2
    s.add_box(-a, a, face, a, 0, h)
    s.add_box(-a, a, -a, a, 0, 1.6)
    s.cavity += [box(-inner, inner, face + .1, inner, -1, 1.4), box(-inner, inner, face + 1.6, inner, 1, h - ROOF), box(-inner, inner, 2, 9, SIDE_STUD_HEIGHT - STUD_R, SIDE_STUD_HEIGHT + STUD_R)]
    s.sockets += [((0, 0, 0), UP, False), ((0, PITCH / 2, SIDE_STUD_HEIGHT), FRONT, False)]
    s.add_stud(0, 0, h)
    s.add_stud(0, face, SIDE_STUD_HEIGHT, FRONT, hollow=True, hole_depth=2)
    return s


def masonry(w, d, h):
    """A brick that looks like two rows of small bricks. Only the back shows upright joints."""
    s, y = brick(w, d, h), half_size(d)
    joint = [(-.65, y + .1), (-.24, y - .8), (.24, y - .8), (.65, y + .1)]
    s.cavity += [prism([(side * b, z + a) for a, b in joint], 'x', -9, 9) for side in (-1, 1) for z in (0, h / 2, h)]
    s.cavity += [prism([(x + a, b) for a, b in joint], 'z', z, z + h / 2) for x, z in ((-4, 0), (4, h / 2))]
    return s


def grooved(w, d, h):
    """A brick with horizontal ribs on the front and vertical ones on the back."""
    s, x, y = brick(w, d, h), half_size(w), half_size(d)
    def ribs(start, end, count):
        return [(start + (end - start) * i / count / 2, y if i % 2 else y - .8) for i in range(2 * count + 1)]
    s.solids[0] = prism([(.1, h), (.1, 0), *[(-b, a) for a, b in ribs(0, h, 6)]], 'x', -x, x)
    s.solids.append(prism([(-x, -.1), (x, -.1), *ribs(x, -x, 10)], 'z', 0, h))
    return s


def log(w, d, h):
    """A brick whose long sides look like upright logs, one below each stud."""
    s, y = brick(w, d, h), half_size(d)
    bulge = [(x + 3.9 * t, y - 1.15 * t * t) for x in stud_offsets(w)[::-1] for t in (1, .8, .6, .4, .2, 0, -.2, -.4, -.6, -.8, -1)]
    s.solids[0] = prism([*bulge, *[(-px, -py) for px, py in bulge]], 'z', 0, h)
    s.remove_pins()
    s.add_ribs([x + side for x in tube_offsets(w) for side in (-2, 2)], .6, 1.6)
    s.add_ribs(tube_offsets(w), 1.4, 1)
    return s
