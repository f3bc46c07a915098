"""Checks whether models can be built.

python3 check.py [MODEL ...]

Checks all models if none is given. Prints each problem and a summary for each model, and exits with 1 if
there are problems. Needs only Python, not Blender."""
import sys
from collections import Counter, defaultdict
from pathlib import Path

import model as models
import parts
from shapes import PITCH, PLATE

# Tolerated overlap in mm: real parts have some play, and rounded ones are approximated by boxes.
PLAY = 0.4
STUD_TOLERANCE = 0.35  # maximum distance in mm between a stud and the socket that holds it
MAX_KINDS = 8  # maximum number of kinds in a step; a kind is a part in one colour
PRESS_DISTANCE = 3 * PLATE  # free space that is needed to press a brick on
FAR_AWAY = 4000
DIRECTIONS = [(1, 0, 0), (-1, 0, 0), (0, 1, 0), (0, -1, 0), (0, 0, 1), (0, 0, -1)]


class Brick:
    """A placed brick: the boxes it occupies, its studs, and what connects it to others."""

    def __init__(self, brick, step):
        self.entry, self.step, self.loose = brick, step, brick.get('loose', False)
        shape = parts.shape(brick['part'])
        rotation, position = models.brick_transform(brick)
        rotate = lambda v: tuple(round(sum(r * p for r, p in zip(row, v))) for row in rotation)
        transform = lambda p: tuple(sum(r * c for r, c in zip(row, p)) + a for row, a in zip(rotation, position))
        def transform_box(b):
            a, c = transform(b[::2]), transform(b[1::2])
            return tuple(v for p, q in zip(a, c) for v in (min(p, q), max(p, q)))
        self.occupied = [transform_box(b) for b in shape.occupied]
        self.studs = [(transform(p), rotate(direction), is_hollow) for p, direction, is_hollow in shape.studs]
        self.sockets = [(transform(p), rotate(direction), is_hollow) for p, direction, is_hollow in shape.sockets]
        self.bars = [(kind, transform(a), transform(b)) for kind, a, b in shape.bars]
        self.holes = [(kinds, transform(a), transform(b)) for kinds, a, b in shape.holes]
        self.stud_cores = [stud_core(p, direction) for p, direction, _ in self.studs]
        self.bounding_box = bounding_box(self.occupied + self.stud_cores)

    def __str__(self):
        position = ', '.join(f'{v:g}' for v in self.entry['at'])
        name = parts.parts[self.entry['part']]['name']
        return f"step {self.step}: {self.entry['part']} {name}, {self.entry['colour']}, at [{position}]"


def stud_core(point, direction):
    """Returns the inner part of a stud as a box."""
    ends = [(p + .2 * w, p + 1.6 * w) if w else (p - 1.6, p + 1.6) for p, w in zip(point, direction)]
    return tuple(v for a, b in ends for v in (min(a, b), max(a, b)))


def bounding_box(boxes):
    return tuple(function(b[i] for b in boxes) for i, function in enumerate((min, max) * 3))


def overlap(a, b, play=PLAY):
    return a[1] - b[0] > play and b[1] - a[0] > play and a[3] - b[2] > play and b[3] - a[2] > play and a[5] - b[4] > play and b[5] - a[4] > play


def is_close(p, q, tolerance=STUD_TOLERANCE):
    return abs(p[0] - q[0]) < tolerance and abs(p[1] - q[1]) < tolerance and abs(p[2] - q[2]) < tolerance


def pressed_studs(a, b):
    """Returns index and direction of the studs of `a` that are pressed into `b`."""
    return [(i, direction) for i, (p, direction, is_hollow) in enumerate(a.studs)
            if any(direction == socket_direction and (is_hollow or not needs_hollow) and is_close(p, q) for q, socket_direction, needs_hollow in b.sockets)]


def is_threaded(a, b):
    """Whether a bar, pin or axle of `a` goes through a hole or clip of `b`."""
    for kind, p, q in a.bars:
        axis = max(range(3), key=lambda i: abs(p[i] - q[i]))
        for accepted_kinds, r, s in b.holes:
            if kind in accepted_kinds and max(range(3), key=lambda i: abs(r[i] - s[i])) == axis:
                offset = max(abs(p[i] - r[i]) for i in range(3) if i != axis)
                overlap_length = min(max(p[axis], q[axis]), max(r[axis], s[axis])) - max(min(p[axis], q[axis]), min(r[axis], s[axis]))
                if offset < STUD_TOLERANCE and overlap_length > 0.9:
                    return True
    return False


class Joint:
    """Connection or conflict between two bricks. `directions`: those in which the first can be taken off the
    second."""

    def __init__(self, a, b):
        studs_in_a, studs_in_b = pressed_studs(b, a), pressed_studs(a, b)
        self.directions = {direction for _, direction in studs_in_a} | {tuple(-w for w in direction) for _, direction in studs_in_b}
        self.is_threaded = is_threaded(a, b) or is_threaded(b, a)
        self.is_connected = bool(self.directions) or self.is_threaded
        self.conflict = None
        if self.is_threaded:
            return
        if any(overlap(p, q) for p in a.occupied for q in b.occupied):
            self.conflict = 'run into each other'
            return
        for upper, lower, connected_studs in ((b, a, {i for i, _ in studs_in_a}), (a, b, {i for i, _ in studs_in_b})):
            if any(i not in connected_studs and any(overlap(stud, room, .3) for room in lower.occupied) for i, stud in enumerate(upper.stud_cores)):
                self.conflict = 'do not fit: a stud of one meets the other where it takes none'
        if any(overlap(p, q, .3) for p in a.stud_cores for q in b.stud_cores):
            self.conflict = 'do not fit: their studs meet'


def find_joints(bricks):
    """Returns the joints between neighbouring bricks by their indices. Each joint is listed for both bricks.
    """
    joints = defaultdict(dict)
    order = sorted(range(len(bricks)), key=lambda i: bricks[i].bounding_box[0])
    for n, i in enumerate(order):
        a = bricks[i]
        for j in order[n + 1:]:
            b = bricks[j]
            if b.bounding_box[0] > a.bounding_box[1] + 9:
                break
            if overlap(a.bounding_box, b.bounding_box, -9 if a.bars or b.bars else -1):
                joint = Joint(a, b)
                if joint.is_connected or joint.conflict:
                    joints[i][j] = joint.directions, joint
                    joints[j][i] = {tuple(-w for w in direction) for direction in joint.directions}, joint
    return joints


def connected_groups(members, joints):
    """Returns sets of connected members, beginning with the one that has the lowest index."""
    remaining, groups = set(members), []
    while remaining:
        pending, group = [min(remaining)], set()
        while pending:
            i = pending.pop()
            if i in remaining:
                remaining.discard(i)
                group.add(i)
                pending += [j for j, (_, joint) in joints[i].items() if j in remaining and joint.is_connected]
        groups.append(group)
    return groups


def swept_box(box, direction, distance):
    """Returns the space that a box passes through when it moves."""
    box = list(box)
    for i, w in enumerate(direction):
        if w:
            box[2 * i + (w > 0)] += w * distance
    return tuple(box)


def moved_box(box, direction, distance):
    return tuple(v + direction[i // 2] * distance for i, v in enumerate(box))


def can_leave(bricks, i, placed, directions, threaded_bricks):
    """Whether brick `i` could be removed in one of the directions: first a short way, then on or to a side.
    If so, it can also be attached."""
    brick = bricks[i]
    other_bricks = [bricks[j] for j in placed if j not in threaded_bricks]
    for direction in directions:
        def blocked(boxes, towards, distance):
            path_box = swept_box(bounding_box(boxes), towards, distance)
            return any(overlap(path_box, other.bounding_box) and any(overlap(swept_box(b, towards, distance), q) for b in boxes for q in other.occupied) for other in other_bricks)
        if blocked(brick.occupied, direction, PRESS_DISTANCE):
            continue
        moved_boxes = [moved_box(b, direction, PRESS_DISTANCE) for b in brick.occupied]
        if any(not blocked(moved_boxes, next_direction, FAR_AWAY) for next_direction in [direction, *[w for w in DIRECTIONS if not any(a * b for a, b in zip(w, direction))]]):
            return True
    return False


def assembly_problem(bricks, i, placed, joints):
    """Returns why brick `i` can't be attached to the placed ones, or None."""
    neighbours = {j: joints[i][j] for j in joints[i] if j in placed}
    directions = set().union(*[each for each, _ in neighbours.values()]) if neighbours else set()
    if len(directions) > 1:
        return 'would have to be pressed on from two sides at once'
    threaded_bricks = {j for j, (_, joint) in neighbours.items() if joint.is_threaded}
    if not can_leave(bricks, i, placed, directions or DIRECTIONS, threaded_bricks):
        return 'can\'t be reached any more'
    return None


def check(model):
    """Returns a list of problems, and a summary."""
    problems, bricks = [], []
    for number, step in enumerate(model['steps'], 1):
        if not step:
            problems.append(f'step {number}: is empty')
        kinds = {(b.get('part'), b.get('colour')) for b in step}
        if len(kinds) > MAX_KINDS:
            problems.append(f'step {number}: {len(kinds)} kinds of parts, at most {MAX_KINDS}')
        for brick in step:
            problem = entry_problem(brick)
            if problem:
                problems.append(f'step {number}: {brick.get("part")} at {brick.get("at")}: {problem}')
            else:
                bricks.append(Brick(brick, number))
    if not bricks:
        return problems, 'no bricks'
    joints = find_joints(bricks)
    fixed_bricks = [i for i, b in enumerate(bricks) if not b.loose]
    loose_groups = connected_groups(fixed_bricks, joints)[1:]
    conflicting = set()
    for i in sorted(joints):
        for j, (_, joint) in joints[i].items():
            if i < j and joint.conflict and not (bricks[i].loose or bricks[j].loose):
                hint = next((nearest_stud_hint(bricks[k], bricks, g) for k in (j, i) for g in loose_groups if k in g), '')
                problems.append(f'{bricks[j]}; and {bricks[i]}: {joint.conflict}{hint}')
                conflicting |= {i, j}
    for group in loose_groups:
        if group & conflicting:
            continue
        rest = f' (and {len(group) - 1} that hang on it)' if len(group) > 1 else ''
        problems.append(f'{bricks[min(group)]}{rest}: nothing holds it{nearest_stud_hint(bricks[min(group)], bricks, group)}')
    problems += assembly_problems(bricks, joints, conflicting.union(*loose_groups))
    return problems, summary(model, bricks)


def entry_problem(brick):
    """Returns what is wrong with the data of a brick, or None."""
    if brick.get('part') not in parts.parts:
        return 'unknown part'
    if brick.get('colour') not in parts.colours:
        return f'unknown colour {brick.get("colour")}'
    if len(brick.get('at', [])) != 3 or brick.get('turn', 0) not in (0, 1, 2, 3):
        return '"at" needs three numbers, "turn" is 0 to 3'
    if 'top' in brick and sorted(map(abs, brick['top'])) != [0, 0, 1]:
        return '"top" must be a direction along one axis, such as [1, 0, 0]'
    return None


def nearest_stud_hint(brick, bricks, group):
    """Suggests how to move a brick to the nearest stud it could sit on."""
    if not brick.sockets:
        return ''
    position, direction = brick.sockets[0][:2]
    studs = [(sum((a - b) ** 2 for a, b in zip(position, p)), p) for i, b in enumerate(bricks) if i not in group for p, w, _ in b.studs if w == direction]
    if not studs or min(studs)[0] > 400:
        return ''
    x, y, z = (a - b for a, b in zip(min(studs)[1], position))
    return f'; moved by [{x / PITCH:.3g}, {y / PITCH:.3g}, {z / PLATE:.3g}] it would sit on a stud'


def assembly_problems(bricks, joints, reported):
    """Checks for each step whether its bricks can be attached, and whether everything stands without support.

    Bricks with reported problems are skipped."""
    problems, placed = [], set()
    for step in sorted({b.step for b in bricks}):
        pending = [i for i, b in enumerate(bricks) if b.step == step]
        while pending:
            # Bricks of one step can come in any order. Those that touch placed bricks are tried first.
            pending.sort(key=lambda i: not any(j in placed for j in joints[i]))
            next_brick = next((i for i in pending if bricks[i].loose or not assembly_problem(bricks, i, placed, joints)), None)
            if next_brick is None:
                problems += [f'{bricks[i]}: {assembly_problem(bricks, i, placed, joints)}' for i in pending if i not in reported]
                placed.update(pending)
                break
            placed.add(next_brick)
            pending.remove(next_brick)
        table_height = min(bricks[i].bounding_box[4] for i in placed)
        for group in connected_groups([i for i in placed if not bricks[i].loose], joints)[1:]:
            if min(bricks[i].bounding_box[4] for i in group) > table_height + PLAY and not group & reported:
                problems.append(f'{bricks[min(group)]}: hangs in the air until a later step')
                reported |= group
    return problems


def summary(model, bricks):
    x0, x1, y0, y1, z0, z1 = bounding_box([box for b in bricks for box in b.occupied])
    kinds = len({(b.entry['part'], b.entry['colour']) for b in bricks})
    size = f'{(x1 - x0) / PITCH:.0f} x {(y1 - y0) / PITCH:.0f} studs, {(z1 - z0) / PLATE / 3:.1f} bricks high ({max(x1 - x0, y1 - y0, z1 - z0) / 10:.0f} cm)'
    return f"{len(bricks)} bricks, {kinds} kinds, {len(model['steps'])} steps, {size}"


def main(names):
    failed_models = 0
    for name in names or sorted(p.stem for p in models.MODELS.glob('*.json')):
        model = models.load(name)
        problems, summary_line = check(model)
        if model['id'] != Path(name).stem:
            problems.append(f'the id must be {Path(name).stem}, as the file is called')
        for problem, count in Counter(problems).items():
            print(f'{model["id"]}: {problem}' + (f' ({count} times)' if count > 1 else ''))
        print(f'{model["id"]}: {"ok" if not problems else f"{len(problems)} problems"}; {summary_line}')
        failed_models += bool(problems)
    return 1 if failed_models else 0


if __name__ == '__main__':
    sys.exit(main(sys.argv[1:]))
