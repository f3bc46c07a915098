"""What all parts have in common: their measures, and the class that describes a part."""
from .outlines import axle_hole, circle, cross, inset, slices
from .solids import box, cylinder, prism, tube

PITCH, PLATE = 8.0, 3.2  # distance between two studs, and height of a plate
STUD_R, STUD_H = 2.4, 1.7  # radius and height of a stud
GAP = 0.1  # space between a part and the edges of its grid cells
WALL, ROOF = 1.5, 1.6  # thickness of the sides and of the top
TUBE_R, PIN_R = 3.25, 1.6  # radius of the tubes below wide parts, and of the pins below those of depth 1
SIDE_STUD_HEIGHT = 5.6  # height of a side stud's centre above the part's underside
UP, FRONT, BACK, LEFT, RIGHT = (0, 0, 1), (0, -1, 0), (0, 1, 0), (-1, 0, 0), (1, 0, 0)


class Shape:
    """The solids of a part, the boxes it occupies, and the places where it connects to others."""

    def __init__(self):
        # The body is solids - (cavity - cavity_solids) - cuts.
        self.solids, self.cavity, self.cavity_solids, self.cuts = [], [], [], []
        self.black = []  # solids of black rubber or print
        self.uncarved = []  # solids in the part's colour that are added after all cuts
        self.smooth_angle = 38  # faces that meet at a smaller angle look like one round surface
        self.occupied = []  # boxes (x0, x1, y0, y1, z0, z1) that no other part may enter
        self.studs = []  # (point on the surface, direction, whether it is hollow)
        self.sockets = []  # (point, direction of the stud that fits in, whether only hollow studs fit)
        self.bars = []  # (kind such as 'pin' or 'axle', one end, other end)
        self.holes = []  # (accepted kinds of bars, one end, other end)

    def add_box(self, *block):
        """Adds a box of plastic and occupies its space."""
        self.solids.append(box(*block))
        self.occupied.append(block)

    def add_stud(self, x, y, z, direction=UP, hollow=False, radius=STUD_R, hole_depth=.3):
        """`hole_depth`: how far the hole of a hollow stud goes below the surface."""
        axis, sign = ('x', direction[0]) if direction[0] else ('y', direction[1]) if direction[1] else ('z', direction[2])
        a, b, surface = {'x': (y, z, x), 'y': (x, z, y), 'z': (x, y, z)}[axis]
        start, end = sorted((surface - sign * 0.4, surface + sign * STUD_H))
        if hollow:
            self.cuts.append(cylinder(a, b, 1.55, *sorted((surface - sign * hole_depth, surface + sign * 9)), axis))
            self.holes.append((('bar',), (x, y, z), tuple(p + 2 * w for p, w in zip((x, y, z), direction))))
        self.solids.append(cylinder(a, b, radius, start, end, axis))
        self.studs.append(((x, y, z), direction, hollow))

    def add_top_studs(self, xs, ys, z, hollow=False):
        for x in xs:
            for y in ys:
                self.add_stud(x, y, z, hollow=hollow)

    def add_sockets(self, width, depth, z=0.0, x=0.0, y=0.0):
        """Adds the places that hold studs: between walls and tubes, and inside the tubes."""
        for cx in stud_offsets(width):
            for cy in stud_offsets(depth):
                self.sockets.append(((x + cx, y + cy, z), UP, False))
        if width > 1 and depth > 1:
            offsets = [(cx, cy) for cx in tube_offsets(width) for cy in tube_offsets(depth)]
            self.cavity_solids += [tube(x + cx, y + cy, TUBE_R, STUD_R, z - 1, z + 30) for cx, cy in offsets]
            self.sockets += [((x + cx, y + cy, z), UP, False) for cx, cy in offsets]
        elif width * depth > 1:
            offsets = [(cx, cy) for cx in tube_offsets(width) or [0] for cy in tube_offsets(depth) or [0]]
            self.cavity_solids += [cylinder(x + cx, y + cy, PIN_R, z - 1, z + 30) for cx, cy in offsets]
            self.sockets += [((x + cx, y + cy, z), UP, True) for cx, cy in offsets]

    def add_bar(self, kind, start, end, r=None):
        """Adds a round bar or pin, or an axle with a cross section, along one of the axes."""
        axis = next(i for i in range(3) if start[i] != end[i])
        other_axes = [v for i, v in enumerate(start) if i != axis]
        a, b = sorted((start[axis], end[axis]))
        r = r or {'bar': 1.6, 'pin': 2.35, 'axle': 2.4, 'hub': 1.5}[kind]
        outline = [(other_axes[0] + p, other_axes[1] + q) for p, q in cross(r, 1.6)] if kind == 'axle' else circle(*other_axes, r, n=24)
        self.solids.append(prism(outline, 'xyz'[axis], a, b))
        self.bars.append((kind, start, end))
        self.occupied.append(tuple(v for i in range(3) for v in ((a, b) if i == axis else (start[i] - r * .7, start[i] + r * .7))))

    def add_groove(self, w, d):
        """Cuts the groove around the lower edge, which helps to lift tiles off."""
        x, y = half_size(w), half_size(d)
        self.cavity += [box(-x - 1, x + 1, *sorted((side * (y - .4), side * (y + 1))), -1, .4) for side in (-1, 1)]
        self.cavity += [box(*sorted((side * (x - .4), side * (x + 1))), -y - 1, y + 1, -1, .4) for side in (-1, 1)]

    def remove_pins(self):
        """Removes the pins below a part of depth 1, and the places where they hold hollow studs."""
        self.cavity_solids = []
        self.sockets = [socket for socket in self.sockets if not socket[2]]

    def open_underside(self):
        """Removes the pins below a part of depth 1, which then also holds studs between the positions of the
        grid."""
        self.cavity_solids = []
        self.sockets = [(point, direction, False) for point, direction, _ in self.sockets]

    def add_ribs(self, xs, half_width, distance):
        """Adds pointed ribs inside the front and back walls. `distance`: from their tips to the middle."""
        for x in xs:
            for side in (-1, 1):
                self.cavity_solids.append(prism([(x - half_width, side * 2.5), (x + half_width, side * 2.5), (x, side * distance)], 'z', -1, 30))

    def add_hole(self, centre, axis, kind='pin', length=PITCH):
        """Adds a hole along an axis. `centre`: its middle; `kind`: "pin", or "axle" if only axles fit."""
        i = 'xyz'.index(axis)
        a, b = centre[:i] + centre[i + 1:]
        start, end = centre[i] - length / 2, centre[i] + length / 2
        if kind == 'axle':
            self.cuts.append(prism(axle_hole(a, b), axis, start - .1, end + .1))
        else:
            self.cuts += [cylinder(a, b, r, *ends, axis) for r, *ends in ((STUD_R, start - 1, end + 1), (3.1, start - 1, start + .8), (3.1, end - .8, end + 1))]
        self.holes.append((('axle',) if kind == 'axle' else ('pin', 'axle'), *[(*centre[:i], t, *centre[i + 1:]) for t in (start, end)]))

    def add_plain_hole(self, x, y, bottom, top):
        """Adds an upright hole for a pin or an axle, without the wider ends of other holes."""
        self.cuts.append(cylinder(x, y, STUD_R, bottom - 1, top + 1))
        self.holes.append((('pin', 'axle'), (x, y, bottom), (x, y, top)))

    def add_stud_hole(self, depth):
        """Adds the round hole for a stud in the middle of the underside."""
        self.cavity.append(cylinder(0, 0, STUD_R, -1, depth))
        self.sockets.append(((0, 0, 0), UP, False))

    def add_open_stud(self, z):
        """Adds a stud in the middle, with a hole through the part."""
        self.add_stud(0, 0, z, hollow=True)
        self.cavity.append(cylinder(0, 0, 1.5, 0, z))

    def add_pits(self):
        """Adds the small pit that real parts have beneath each solid stud."""
        self.cavity += [cylinder(x, y, 1.3, z - ROOF - .1, z + .5) for (x, y, z), direction, is_hollow in self.studs if direction == UP and not is_hollow]

    def hollow_top(self, w, ys, z, floor):
        """Hollows rows of a part from above, around studs that are tubes. `floor`: a line of points (y, z)."""
        x = half_size(w) - 1
        self.cavity.append(prism([*floor, (floor[-1][0], z + 9), (floor[0][0], z + 9)], 'x', -x, x))
        for cx in stud_offsets(w):
            for cy in ys:
                self.cavity_solids.append(tube(cx, cy, STUD_R, 1.4, -1, z + 10))
                self.add_stud(cx, cy, z, hollow=True, radius=STUD_R + .2)  # the cavity makes it narrower


def stud_offsets(count):
    return [(i - (count - 1) / 2) * PITCH for i in range(int(count))]


def tube_offsets(count):
    return [(i - (count - 2) / 2) * PITCH for i in range(int(count) - 1)]


def half_size(count):
    return count * PITCH / 2 - GAP


def cylinder_boxes(r, z0, z1, x=0.0, y=0.0):
    """Returns boxes that approximate a cylinder from inside."""
    return [(x - r * a, x + r * a, y - r * b, y + r * b, z0, z1) for a, b in ((.92, .38), (.38, .92), (.7, .7))]


def block(w, d, h):
    """A hollow box without studs."""
    s, x, y = Shape(), half_size(w), half_size(d)
    s.add_box(-x, x, -y, y, 0, h)
    s.cavity.append(box(WALL - x, x - WALL, WALL - y, y - WALL, -1, h - ROOF))
    s.add_sockets(w, d)
    return s


def outlined(outline, h, groove=0.0):
    """A hollow part of any outline. `groove`: depth of the one around its lower edge."""
    s = Shape()
    s.solids.append(prism(outline, 'z', groove, h))
    if groove:
        s.solids.append(prism(inset(outline, groove), 'z', 0, groove + .1))
    s.cavity.append(prism(inset(outline, WALL), 'z', -1, h - ROOF))
    return s


def from_side(w, outline, *rooms):
    """Creates a part from the side views, points (y, z), of its body and of the rooms in it."""
    s, x = Shape(), half_size(w)
    s.solids.append(prism(outline, 'x', -x, x))
    s.occupied += [(-x, x, *area) for area in slices(outline)]
    s.cavity += [prism(room, 'x', WALL - x, x - WALL) for room in rooms]
    return s
