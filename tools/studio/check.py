"""Finds what can't be built in a model:  python3 check.py [MODEL ...]  (all models when none is named)

Prints a line a problem and a summary a model; ends with 1 when there was a problem. Plain Python, no Blender.
"""
import sys
from collections import Counter, defaultdict

import model as models
import parts
from shapes import PITCH, PLATE

SLACK = 0.4  # how far two bodies may seem to enter each other, in mm: walls have play, and shapes are boxes here
NEAR = 0.35  # how far a stud may be from where it belongs
KINDS = 8  # at most so many kinds (part and colour) in a step
REACH = 3 * PLATE  # a brick needs this much room before it to be pressed on
FAR = 4000
WAYS = [(1, 0, 0), (-1, 0, 0), (0, 1, 0), (0, -1, 0), (0, 0, 1), (0, 0, -1)]


class Brick:
    """A placed brick: the room it takes, its studs, and what holds others."""

    def __init__(self, brick, step):
        self.row, self.step, self.loose = brick, step, brick.get('loose', False)
        shape = parts.shape(brick['part'])
        turn, at = models.place(brick)
        aim = lambda v: tuple(round(sum(r * p for r, p in zip(row, v))) for row in turn)
        put = lambda p: tuple(sum(r * c for r, c in zip(row, p)) + a for row, a in zip(turn, at))
        def lay(b):
            a, c = put(b[::2]), put(b[1::2])
            return tuple(v for p, q in zip(a, c) for v in (min(p, q), max(p, q)))
        self.room = [lay(b) for b in shape.room]
        self.studs = [(put(p), aim(way), hollow) for p, way, hollow in shape.studs]
        self.grips = [(put(p), aim(way), hollow) for p, way, hollow in shape.grips]
        self.bars = [(kind, put(a), put(b)) for kind, a, b in shape.bars]
        self.holes = [(kinds, put(a), put(b)) for kinds, a, b in shape.holes]
        self.cores = [core(p, way) for p, way, _ in self.studs]
        self.hull = hull(self.room + self.cores)

    def __str__(self):
        at = ', '.join(f'{v:g}' for v in self.row['at'])
        name = parts.parts[self.row['part']]['name']
        return f"step {self.step}: {self.row['part']} {name}, {self.row['colour']}, at [{at}]"


def core(point, way):
    """The inside of a stud as a box."""
    ends = [(p + .2 * w, p + 1.6 * w) if w else (p - 1.6, p + 1.6) for p, w in zip(point, way)]
    return tuple(v for a, b in ends for v in (min(a, b), max(a, b)))


def hull(boxes):
    return tuple(f(b[i] for b in boxes) for i, f in enumerate((min, max) * 3))


def meet(a, b, slack=SLACK):
    return a[1] - b[0] > slack and b[1] - a[0] > slack and a[3] - b[2] > slack and b[3] - a[2] > slack and a[5] - b[4] > slack and b[5] - a[4] > slack


def close(p, q, by=NEAR):
    return abs(p[0] - q[0]) < by and abs(p[1] - q[1]) < by and abs(p[2] - q[2]) < by


def pressed(a, b):
    """Studs of `a` that sit in `b`, as their numbers and the way they point."""
    return [(i, way) for i, (p, way, hollow) in enumerate(a.studs)
            if any(way == grip_way and (hollow or not only_hollow) and close(p, q) for q, grip_way, only_hollow in b.grips)]


def threaded(a, b):
    """Whether a bar, pin or axle of `a` goes through a hole or clip of `b`."""
    for kind, p, q in a.bars:
        axis = max(range(3), key=lambda i: abs(p[i] - q[i]))
        for kinds, r, s in b.holes:
            if kind in kinds and max(range(3), key=lambda i: abs(r[i] - s[i])) == axis:
                apart = max(abs(p[i] - r[i]) for i in range(3) if i != axis)
                shared = min(max(p[axis], q[axis]), max(r[axis], s[axis])) - max(min(p[axis], q[axis]), min(r[axis], s[axis]))
                if apart < NEAR and shared > 0.9:
                    return True
    return False


class Joint:
    """How two bricks hold each other. `ways` are the ways in which the first comes off the second."""

    def __init__(self, a, b):
        up, down = pressed(b, a), pressed(a, b)  # studs of b in a; studs of a in b
        self.ways = {way for _, way in up} | {tuple(-w for w in way) for _, way in down}
        self.threaded = threaded(a, b) or threaded(b, a)
        self.holds = bool(self.ways) or self.threaded
        self.clash = None
        if self.threaded:
            return
        if any(meet(p, q) for p in a.room for q in b.room):
            self.clash = 'run into each other'
            return
        for one, other, sitting in ((b, a, {i for i, _ in up}), (a, b, {i for i, _ in down})):
            if any(i not in sitting and any(meet(stud, room, .3) for room in other.room) for i, stud in enumerate(one.cores)):
                self.clash = 'do not fit: a stud of one meets the other where it takes none'
        if any(meet(p, q, .3) for p in a.cores for q in b.cores):
            self.clash = 'do not fit: their studs meet'


def joints(bricks):
    """Joints of every two bricks near each other, by their numbers, both ways round."""
    found = defaultdict(dict)
    order = sorted(range(len(bricks)), key=lambda i: bricks[i].hull[0])
    for n, i in enumerate(order):
        a = bricks[i]
        for j in order[n + 1:]:
            b = bricks[j]
            if b.hull[0] > a.hull[1] + 9:
                break
            if meet(a.hull, b.hull, -9 if a.bars or b.bars else -1):
                joint = Joint(a, b)
                if joint.holds or joint.clash:
                    found[i][j] = joint.ways, joint
                    found[j][i] = {tuple(-w for w in way) for way in joint.ways}, joint
    return found


def groups(members, joined):
    """Members that hold together, as sets; the one with the lowest number first."""
    left, found = set(members), []
    while left:
        todo, group = [min(left)], set()
        while todo:
            i = todo.pop()
            if i in left:
                left.discard(i)
                group.add(i)
                todo += [j for j, (_, joint) in joined[i].items() if j in left and joint.holds]
        found.append(group)
    return found


def swept(box, way, far):
    """The room a box goes through."""
    box = list(box)
    for i, w in enumerate(way):
        if w:
            box[2 * i + (w > 0)] += w * far
    return tuple(box)


def moved(box, way, far):
    return tuple(v + way[i // 2] * far for i, v in enumerate(box))


def free(bricks, i, placed, ways, threaded):
    """Whether brick i can leave in one of these ways: first a little, then straight on or to a side, and so come in."""
    brick = bricks[i]
    others = [bricks[j] for j in placed if j not in threaded]
    for way in ways:
        def blocked(boxes, towards, far):
            whole = swept(hull(boxes), towards, far)
            return any(meet(whole, o.hull) and any(meet(swept(b, towards, far), q) for b in boxes for q in o.room) for o in others)
        if blocked(brick.room, way, REACH):
            continue
        away = [moved(b, way, REACH) for b in brick.room]
        if any(not blocked(away, on, FAR) for on in [way, *[w for w in WAYS if not any(a * b for a, b in zip(w, way))]]):
            return True
    return False


def put_on(bricks, i, placed, joined):
    """Why brick i can't be put on those placed, or nothing."""
    near = {j: joined[i][j] for j in joined[i] if j in placed}
    ways = set().union(*[ways for ways, _ in near.values()]) if near else set()
    if len(ways) > 1:
        return 'would have to be pressed on from two sides at once'
    threaded = {j for j, (_, joint) in near.items() if joint.threaded}
    if not free(bricks, i, placed, ways or WAYS, threaded):
        return 'can\'t be reached any more'
    return None


def check(model):
    """Problems as lines, and the summary."""
    problems, bricks = [], []
    for number, step in enumerate(model['steps'], 1):
        if not step:
            problems.append(f'step {number}: is empty')
        kinds = {(b.get('part'), b.get('colour')) for b in step}
        if len(kinds) > KINDS:
            problems.append(f'step {number}: {len(kinds)} kinds of parts, at most {KINDS}')
        for brick in step:
            fault = wrong(brick)
            if fault:
                problems.append(f'step {number}: {brick.get("part")} at {brick.get("at")}: {fault}')
            else:
                bricks.append(Brick(brick, number))
    if not bricks:
        return problems, 'no bricks'
    joined = joints(bricks)
    fixed = [i for i, b in enumerate(bricks) if not b.loose]
    apart = groups(fixed, joined)[1:]
    clashing = set()
    for i in sorted(joined):
        for j, (_, joint) in joined[i].items():
            if i < j and joint.clash and not (bricks[i].loose or bricks[j].loose):
                tip = next((hint(bricks[k], bricks, g) for k in (j, i) for g in apart if k in g), '')
                problems.append(f'{bricks[j]}; and {bricks[i]}: {joint.clash}{tip}')
                clashing |= {i, j}
    for group in apart:
        if group & clashing:
            continue
        more = f' (and {len(group) - 1} that hang on it)' if len(group) > 1 else ''
        problems.append(f'{bricks[min(group)]}{more}: nothing holds it{hint(bricks[min(group)], bricks, group)}')
    problems += order(bricks, joined, clashing.union(*apart))
    return problems, summary(model, bricks)


def wrong(brick):
    """What is wrong with a brick's own entry."""
    if brick.get('part') not in parts.parts:
        return 'unknown part'
    if brick.get('colour') not in parts.colours:
        return f'unknown colour {brick.get("colour")}'
    if len(brick.get('at', [])) != 3 or brick.get('turn', 0) not in (0, 1, 2, 3):
        return '"at" needs three numbers, "turn" is 0 to 3'
    if 'top' in brick and sorted(map(abs, brick['top'])) != [0, 0, 1]:
        return '"top" must be a way along one axis, such as [1, 0, 0]'
    return None


def hint(brick, bricks, group):
    """The nearest stud that it could sit on."""
    if not brick.grips:
        return ''
    at, way = brick.grips[0][:2]
    studs = [(sum((a - b) ** 2 for a, b in zip(at, p)), p) for i, b in enumerate(bricks) if i not in group for p, w, _ in b.studs if w == way]
    if not studs or min(studs)[0] > 400:
        return ''
    x, y, z = (a - b for a, b in zip(min(studs)[1], at))
    return f'; moved by [{x / PITCH:.3g}, {y / PITCH:.3g}, {z / PLATE:.3g}] it would sit on a stud'


def order(bricks, joined, told):
    """Goes through the steps: whether each brick can still be put on, and whether all stands by itself.

    Says nothing more of bricks whose fault is already told.
    """
    problems, placed = [], set()
    for step in sorted({b.step for b in bricks}):
        todo = [i for i, b in enumerate(bricks) if b.step == step]
        while todo:
            # Any order within a step will do; first those that hang on what is there.
            todo.sort(key=lambda i: not any(j in placed for j in joined[i]))
            done = next((i for i in todo if bricks[i].loose or not put_on(bricks, i, placed, joined)), None)
            if done is None:
                problems += [f'{bricks[i]}: {put_on(bricks, i, placed, joined)}' for i in todo if i not in told]
                placed.update(todo)
                break
            placed.add(done)
            todo.remove(done)
        table = min(bricks[i].hull[4] for i in placed)
        for group in groups([i for i in placed if not bricks[i].loose], joined)[1:]:
            if min(bricks[i].hull[4] for i in group) > table + SLACK and not group & told:
                problems.append(f'{bricks[min(group)]}: hangs in the air until a later step')
                told |= group
    return problems


def summary(model, bricks):
    x0, x1, y0, y1, z0, z1 = hull([box for b in bricks for box in b.room])
    kinds = len({(b.row['part'], b.row['colour']) for b in bricks})
    size = f'{(x1 - x0) / PITCH:.0f} x {(y1 - y0) / PITCH:.0f} studs, {(z1 - z0) / PLATE / 3:.1f} bricks high ({max(x1 - x0, y1 - y0, z1 - z0) / 10:.0f} cm)'
    return f"{len(bricks)} bricks, {kinds} kinds, {len(model['steps'])} steps, {size}"


def main(names):
    faulty = 0
    for name in names or sorted(p.stem for p in models.MODELS.glob('*.json')):
        model = models.load(name)
        problems, line = check(model)
        for problem, count in Counter(problems).items():
            print(f'{model["id"]}: {problem}' + (f' ({count} times)' if count > 1 else ''))
        print(f'{model["id"]}: {"ok" if not problems else f"{len(problems)} problems"}; {line}')
        faulty += bool(problems)
    return 1 if faulty else 0


if __name__ == '__main__':
    sys.exit(main(sys.argv[1:]))
