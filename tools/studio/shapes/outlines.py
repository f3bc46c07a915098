"""Outlines: lists of points in a plane, in millimetres."""
import math

ROUND = 40  # number of corners of a circle


def circle(x, y, r, start=0.0, turn=math.tau, n=ROUND):
    steps = n if turn == math.tau else n + 1
    return [(x + r * math.cos(start + turn * i / n), y + r * math.sin(start + turn * i / n)) for i in range(steps)]


def cross(r, thickness):
    """Returns the cross section of an axle."""
    half = thickness / 2
    end = math.sqrt(r * r - half * half)  # the arms' ends are slightly round
    arm = [(end, -half), (r, 0), (end, half), (half, half)]
    return arm + [(-y, x) for x, y in arm] + [(-x, -y) for x, y in arm] + [(y, -x) for x, y in arm]


def inset(outline, distance):
    """Moves all edges of an anticlockwise outline inwards."""
    edges = []
    for (ax, ay), (bx, by_) in zip(outline, outline[1:] + outline[:1]):
        length = math.hypot(bx - ax, by_ - ay)
        nx, ny = -(by_ - ay) / length, (bx - ax) / length
        edges.append((nx, ny, nx * ax + ny * ay + distance))
    moved = []
    for (a, b, c), (d, e, f) in zip(edges[-1:] + edges[:-1], edges):
        det = a * e - b * d
        moved.append(((c * e - b * f) / det, (a * f - c * d) / det))
    return moved


def slices(outline, max_height=1.6):
    """Returns boxes (low, high, bottom, top) that approximate an outline of points (x, height) from inside.
    """
    def span_at(z):
        crossings = []
        for (ax, az), (bx, bz) in zip(outline, outline[1:] + outline[:1]):
            if min(az, bz) <= z <= max(az, bz):
                crossings += [ax, bx] if az == bz else [ax + (bx - ax) * (z - az) / (bz - az)]
        return min(crossings), max(crossings)
    bottom, top = min(z for _, z in outline), max(z for _, z in outline)
    count = max(1, round((top - bottom) / max_height))
    levels = [bottom + (top - bottom) * i / count for i in range(count + 1)]
    boxes = []
    for low, high in zip(levels, levels[1:]):
        a, b = span_at(low + 1e-6), span_at(high - 1e-6)
        if min(a[1], b[1]) - max(a[0], b[0]) > 0.5:
            boxes.append((max(a[0], b[0]), min(a[1], b[1]), low, high))
    return boxes


def quarter_arc(r, z, width, height):
    """Returns points (radius, height) from a vertical wall at (r, z) to a horizontal top."""
    return [(r - width + width * math.cos(a), z + height * math.sin(a)) for a in (math.pi / 2 * i / 10 for i in range(11))]


def bow(reach, bottom, top):
    """Returns an arc of points (y, z) from -reach to reach. It ends at `bottom`, or higher if it is a half
    circle."""
    rise = min(top - bottom, reach)
    r = (reach ** 2 + rise ** 2) / (2 * rise)
    return [(r * math.sin(a), top - r + r * math.cos(a)) for a in (math.asin(reach / r) * i / 12 for i in range(-12, 13))]


def section(line, start, end):
    """Returns the part of a line between two y. Its points (y, z) are sorted."""
    def z_at(y):
        (y0, z0), (y1, z1) = next(pair for pair in zip(line, line[1:]) if y <= pair[1][0] + 1e-6)
        return z0 + (z1 - z0) * (y - y0) / (y1 - y0)
    return [(start, z_at(start)), *[p for p in line if start + .1 < p[0] < end - .1], (end, z_at(end))]


def repeat(outline, count):
    """Repeats a part of an outline around the origin."""
    turns = [math.tau * i / count for i in range(count)]
    return [(x * math.cos(a) - y * math.sin(a), x * math.sin(a) + y * math.cos(a)) for a in turns for x, y in outline]


def axle_hole(x=0.0, y=0.0):
    """Returns the outline of a hole for an axle, which is slightly wider than the axle."""
    return [(x + a, y + b) for a, b in repeat([(2.35, -.85), (2.43, 0), (2.35, .85), (1.6, .85), (1.05, 1.05), (.85, 1.6)], 4)]


def rounded_bar(end, r, n=6):
    """Returns the outline of a bar from -`end` to `end`, with round ends."""
    return circle(end - r, 0, r, -math.pi / 2, math.pi, n) + circle(r - end, 0, r, math.pi / 2, math.pi, n)


def rounding(edge, top, r):
    """Returns the space outside a rounded upper edge, as an outline of points (x, height). `edge`: its x, which is
    positive for an edge on the right."""
    side = 1 if edge > 0 else -1
    return [(edge + side * (a - r), top + b - r) for a, b in [*circle(0, 0, r, 0, math.pi / 2, 6), (0, r + 1), (r + 1, r + 1), (r + 1, 0)]]


def mirrored(half):
    """Completes an outline from the points on its right side. Those in the middle stay single."""
    return [*half, *[(-x, y) for x, y in half[::-1] if abs(x) > 1e-9]]
