"""The tables of parts and of colours. Plain Python; `python3 parts.py` writes both to catalogue.json.

A row of PARTS: number, kind (a function of shapes.py, after a slash what it is told), width and depth in studs, height
in plates, name. "Brick 2 x 4" is 2 deep and 4 wide. Numbers are those that builders' catalogues use; "-eye" and "-face"
are ours, as catalogues number prints differently.
"""
import functools
import json
from pathlib import Path

import shapes

# A heading is a category and its group; the groups are the app's.
PARTS = '''
# Bricks, Bricks
3005    brick               1 1 3   Brick 1 x 1
3004    brick               2 1 3   Brick 1 x 2
3622    brick               3 1 3   Brick 1 x 3
3010    brick               4 1 3   Brick 1 x 4
3009    brick               6 1 3   Brick 1 x 6
3008    brick               8 1 3   Brick 1 x 8
3003    brick               2 2 3   Brick 2 x 2
3002    brick               3 2 3   Brick 2 x 3
3001    brick               4 2 3   Brick 2 x 4
2456    brick               6 2 3   Brick 2 x 6
3007    brick               8 2 3   Brick 2 x 8
2357    corner              2 2 3   Brick 2 x 2 Corner
3245    brick               2 1 6   Brick 1 x 2 x 2
14716   brick               1 1 9   Brick 1 x 1 x 3
98283   masonry             2 1 3   Brick 1 x 2 with Masonry Profile
2877    grooved             2 1 3   Brick 1 x 2 with Grille
30136   log                 2 1 3   Brick 1 x 2 Log
87087   side_studs/front    1 1 3   Brick 1 x 1 with Stud on Side
47905   side_studs/front/back 1 1 3 Brick 1 x 1 with Studs on 2 Sides
4733    side_studs/front/back/left/right 1 1 3 Brick 1 x 1 with Studs on 4 Sides
11211   side_studs/front    2 1 3   Brick 1 x 2 with 2 Studs on Side
30414   side_studs/front    4 1 3   Brick 1 x 4 with 4 Studs on Side
4070    headlight           1 1 3   Brick 1 x 1 Headlight

# Plates, Plates
3024    brick               1 1 1   Plate 1 x 1
3023    brick               2 1 1   Plate 1 x 2
3623    brick               3 1 1   Plate 1 x 3
3710    brick               4 1 1   Plate 1 x 4
3666    brick               6 1 1   Plate 1 x 6
3460    brick               8 1 1   Plate 1 x 8
4477    brick               10 1 1  Plate 1 x 10
3022    brick               2 2 1   Plate 2 x 2
3021    brick               3 2 1   Plate 2 x 3
3020    brick               4 2 1   Plate 2 x 4
3795    brick               6 2 1   Plate 2 x 6
3034    brick               8 2 1   Plate 2 x 8
3832    brick               10 2 1  Plate 2 x 10
2445    brick               12 2 1  Plate 2 x 12
3031    brick               4 4 1   Plate 4 x 4
3032    brick               6 4 1   Plate 4 x 6
3035    brick               8 4 1   Plate 4 x 8
3030    brick               10 4 1  Plate 4 x 10
3029    brick               12 4 1  Plate 4 x 12
3958    brick               6 6 1   Plate 6 x 6
3036    brick               8 6 1   Plate 6 x 8
3033    brick               10 6 1  Plate 6 x 10
41539   brick               8 8 1   Plate 8 x 8
2420    corner              2 2 1   Plate 2 x 2 Corner
3794    jumper              2 1 1   Plate 1 x 2 with 1 Stud
34103   jumper              3 1 1   Plate 1 x 3 with 2 Studs
87580   jumper              2 2 1   Plate 2 x 2 with 1 Stud
43722   wedge_plate/right   2 3 1   Wedge Plate 3 x 2 Right
43723   wedge_plate/left    2 3 1   Wedge Plate 3 x 2 Left
41769   wedge_plate/right   2 4 1   Wedge Plate 4 x 2 Right
41770   wedge_plate/left    2 4 1   Wedge Plate 4 x 2 Left

# Tiles, Plates
3070b   tile                1 1 1   Tile 1 x 1
3069b   tile                2 1 1   Tile 1 x 2
63864   tile                3 1 1   Tile 1 x 3
2431    tile                4 1 1   Tile 1 x 4
6636    tile                6 1 1   Tile 1 x 6
4162    tile                8 1 1   Tile 1 x 8
3068b   tile                2 2 1   Tile 2 x 2
26603   tile                3 2 1   Tile 2 x 3
87079   tile                4 2 1   Tile 2 x 4
69729   tile                6 2 1   Tile 2 x 6
2412b   grille              2 1 1   Tile 1 x 2 Grille
25269   quarter_tile        1 1 1   Tile 1 x 1 Quarter Round

# Slopes, Bricks
3040    slope               1 2 3   Slope 45 2 x 1
3039    slope               2 2 3   Slope 45 2 x 2
3038    slope               3 2 3   Slope 45 2 x 3
3037    slope               4 2 3   Slope 45 2 x 4
3045    corner_slope        2 2 3   Slope 45 2 x 2 Corner
3044    ridge               1 2 3   Slope 45 2 x 1 Double
3043    ridge               2 2 3   Slope 45 2 x 2 Double
4286    slope               1 3 3   Slope 33 3 x 1
3298    slope               2 3 3   Slope 33 3 x 2
3297    slope               4 3 3   Slope 33 3 x 4
60481   slope               1 2 6   Slope 65 2 x 1 x 2
3678    slope               2 2 6   Slope 65 2 x 2 x 2
4460    slope               1 2 9   Slope 75 2 x 1 x 3
3665    inverted_slope      1 2 3   Slope Inverted 45 2 x 1
3660    inverted_slope      2 2 3   Slope Inverted 45 2 x 2
4287    inverted_slope      1 3 3   Slope Inverted 33 3 x 1
54200   low_slope           1 1 2   Slope 30 1 x 1 x 2/3
85984   low_slope           2 1 2   Slope 30 1 x 2 x 2/3

# Curved Slopes, Bricks
11477   curved_slope        1 2 2   Slope Curved 2 x 1
15068   curved_slope        2 2 2   Slope Curved 2 x 2
88930   curved_slope        4 2 2   Slope Curved 2 x 4
50950   curved_slope        1 3 3   Slope Curved 3 x 1
24309   curved_slope        2 3 3   Slope Curved 3 x 2
61678   curved_slope        1 4 3   Slope Curved 4 x 1
93606   curved_slope        2 4 3   Slope Curved 4 x 2
93273   curved_ridge        1 4 2   Slope Curved 4 x 1 Double
49307   curved_ridge        1 1 2   Slope Curved 1 x 1 Double
24201   curved_inverted     1 2 2   Slope Curved Inverted 2 x 1

# Round, Bricks
3062b   round_brick         1 1 3   Brick Round 1 x 1
3941    round_brick         2 2 3   Brick Round 2 x 2
6141    round_brick         1 1 1   Plate Round 1 x 1
4032    round_brick         2 2 1   Plate Round 2 x 2
60474   round_brick         4 4 1   Plate Round 4 x 4
11213   round_brick         6 6 1   Plate Round 6 x 6
98138   round_tile          1 1 1   Tile Round 1 x 1
14769   round_tile          2 2 1   Tile Round 2 x 2
98138-eye eye               1 1 1   Tile Round 1 x 1 with Eye
14769-eye eye               2 2 1   Tile Round 2 x 2 with Eye
4589    cone                1 1 3   Cone 1 x 1
3942    cone                2 2 6   Cone 2 x 2 x 2
3943    cone                4 4 6   Cone 4 x 4 x 2
553     dome                2 2 4   Brick Round 2 x 2 Dome Top
4740    dish                2 2 1.5 Dish 2 x 2 Inverted
3960    dish                4 4 2   Dish 4 x 4 Inverted

# Brackets, Functional
99781   bracket/2/down      2 1 1   Bracket 1 x 2 - 1 x 2
99780   bracket/2/up        2 1 1   Bracket 1 x 2 - 1 x 2 Inverted
99207   bracket/2/up2       2 1 1   Bracket 1 x 2 - 2 x 2 Inverted
44728   bracket/2/down2     2 1 1   Bracket 1 x 2 - 2 x 2
2436    bracket/4/down      2 1 1   Bracket 1 x 2 - 1 x 4
36841   bracket/1/down      1 1 1   Bracket 1 x 1 - 1 x 1
36840   bracket/1/up        1 1 1   Bracket 1 x 1 - 1 x 1 Inverted

# Clips and Bars, Functional
4085    clip_plate          1 1 1   Plate 1 x 1 with Clip
48336   handle_plate        2 1 1   Plate 1 x 2 with Handle
87994   bar_part            .4 .4 7.5 Bar 3L
30374   bar_part            .4 .4 10 Bar 4L
3957    antenna             1 1 12  Antenna 1 x 4
4592c02 lever               1 1 6   Antenna Small with Lever
2429c01 hinge               4 1 1   Hinge Plate 1 x 4
3830c01 hinge               4 1 3   Hinge Brick 1 x 4

# Arches, Building
4490    arch                3 1 3   Arch 1 x 3
3659    arch                4 1 3   Arch 1 x 4
3455    arch                6 1 3   Arch 1 x 6
3308    arch                8 1 6   Arch 1 x 8 x 2

# Windows and Doors, Building
60592   frame               2 1 6   Window Frame 1 x 2 x 2
60601   pane                2 1 6   Glass for Window 1 x 2 x 2
60593   frame               2 1 9   Window Frame 1 x 2 x 3
60602   pane                2 1 9   Glass for Window 1 x 2 x 3
60594   frame               4 1 9   Window Frame 1 x 4 x 3
60603   pane                4 1 9   Glass for Window 1 x 4 x 3
60596   frame               4 1 18  Door Frame 1 x 4 x 6
60616   door                4 1 18  Door 1 x 4 x 6
3823    windscreen          4 2 6   Windscreen 2 x 4 x 2

# Panels and Fences, Building
4865b   panel               2 1 3   Panel 1 x 2 x 1
30413   panel               4 1 3   Panel 1 x 4 x 1
87552   panel               2 1 6   Panel 1 x 2 x 2
60581   panel               4 1 9   Panel 1 x 4 x 3
30055   fence               4 1 6   Fence 1 x 4 x 2

# Plants, Outdoor
24866   flower/5            1 1 1   Plate Round 1 x 1 with 5 Petals
33291   flower/4            1 1 1   Plate Round 1 x 1 with 4 Petals
32607   sprout              1 1 1   Plate Round 1 x 1 with 3 Leaves
3741    stalk               1 1 5   Flower Stem
2423    leaves              4 3 1   Leaves 4 x 3
2417    leaves              6 5 1   Leaves 6 x 5
2435    pine                2 2 12  Tree Pine 2 x 2 x 4
3471    pine                4 4 20  Tree Pine 4 x 4 x 6 2/3

# Figures, Minifigs
3626c   head                1 1 3   Head
3626c-face face             1 1 3   Head with Smile
2343    goblet              1 1 3   Goblet

# Beams and Axles, Technic
6541    pin_brick           1 1 3   Brick 1 x 1 with Hole
3700    pin_brick           2 1 3   Brick 1 x 2 with Hole
3701    pin_brick           4 1 3   Brick 1 x 4 with Holes
3894    pin_brick           6 1 3   Brick 1 x 6 with Holes
32064   pin_brick/axle      2 1 3   Brick 1 x 2 with Axle Hole
43857   beam                2 1 2.5 Beam 2
32523   beam                3 1 2.5 Beam 3
32316   beam                5 1 2.5 Beam 5
32524   beam                7 1 2.5 Beam 7
40490   beam                9 1 2.5 Beam 9
32140   bent_beam           4 2 2.5 Beam 2 x 4 Bent
32526   bent_beam           5 3 2.5 Beam 3 x 5 Bent
32062   axle                2 .6 1.5 Axle 2
4519    axle                3 .6 1.5 Axle 3
3705    axle                4 .6 1.5 Axle 4
32073   axle                5 .6 1.5 Axle 5
3706    axle                6 .6 1.5 Axle 6
2780    pin                 2 .6 1.5 Pin
43093   pin/axle            2 .6 1.5 Axle Pin
3713    bush                1 1 2.5 Bush
3647    gear/8              1.2 1.2 2.5 Gear 8 Teeth
94925   gear/16             2.2 2.2 2.5 Gear 16 Teeth
3648    gear/24             3.2 3.2 2.5 Gear 24 Teeth
2460    pin_tile            2 2 1   Tile 2 x 2 with Pin

# Wheels, Transport
4624    wheel               1.9 1.9 2 Wheel 8 x 6 with Tyre
6014    wheel/pin           2.6 2.6 3.75 Wheel 11 x 12 with Tyre
4600    wheel_holder        2 2 1   Plate 2 x 2 with Wheel Holders
4617    propeller/3         5.5 5.5 1.5 Propeller 3 Blades
3829c01 steering_wheel      2 1 2.5 Steering Wheel
'''

FAMILIES = 'Reds', 'Oranges', 'Yellows', 'Blues', 'Greens', 'Turquoises', 'Browns', 'Purples', 'Pinks', 'Blacks', 'Grays', 'Whites'

COLOURS = '''
#F4F4F2 Whites     White
#1B1D20 Blacks     Black
#A0A5A9 Grays      Light Bluish Gray
#646767 Grays      Dark Bluish Gray
#C4170C Reds       Red
#720E0F Reds       Dark Red
#F0563E Reds       Coral
#F5801C Oranges    Orange
#A95500 Oranges    Dark Orange
#FBAC3E Oranges    Bright Light Orange
#F5C624 Yellows    Yellow
#FFEC6C Yellows    Bright Light Yellow
#0A57B8 Blues      Blue
#12325E Blues      Dark Blue
#5A93DB Blues      Medium Blue
#9FC3E9 Blues      Bright Light Blue
#6D8FA8 Blues      Sand Blue
#078BC9 Blues      Dark Azure
#1F7E3C Greens     Green
#14522F Greens     Dark Green
#3DA447 Greens     Bright Green
#A5CA18 Greens     Lime
#8FB39B Greens     Sand Green
#8A8A4A Greens     Olive Green
#36AEBF Turquoises Medium Azure
#BDE3DE Turquoises Light Aqua
#008F9B Turquoises Dark Turquoise
#DFC78F Browns     Tan
#958A73 Browns     Dark Tan
#5F3118 Browns     Reddish Brown
#352100 Browns     Dark Brown
#CC8E68 Browns     Nougat
#AA7D55 Browns     Medium Nougat
#4B2F92 Purples    Dark Purple
#A06EB9 Purples    Medium Lavender
#CDA4DE Purples    Lavender
#EBA6C8 Pinks      Bright Pink
#F6CBDD Pinks      Light Pink
#C870A0 Pinks      Dark Pink
#923978 Pinks      Magenta
#F2F6F6 Whites     Trans-Clear
#3A3F44 Blacks     Trans-Black
#D5180F Reds       Trans-Red
#F08F1C Oranges    Trans-Orange
#F5CD2F Yellows    Trans-Yellow
#9ADBF0 Blues      Trans-Light Blue
#0020A0 Blues      Trans-Dark Blue
#237841 Greens     Trans-Green
'''


def _parts():
    found, category, group = {}, '', ''
    for line in PARTS.strip().splitlines():
        if line.startswith('#'):
            category, group = line[2:].split(', ')
        elif line:
            number, kind, width, depth, height, name = line.split(None, 5)
            found[number] = {'number': number, 'name': name, 'category': category, 'group': group,
                             'width': float(width), 'depth': float(depth), 'height': float(height), 'kind': kind}
    return found


def _colours():
    rows = [line.split(None, 2) for line in COLOURS.strip().splitlines()]
    return {name: {'name': name, 'hex': value, 'transparent': name.startswith('Trans'), 'family': family} for value, family, name in rows}


parts, colours = _parts(), _colours()


@functools.cache
def shape(number):
    """The geometry of a part."""
    row = parts[number]
    kind, *told = row['kind'].split('/')
    whole = [int(v) if v == int(v) else v for v in (row['width'], row['depth'])]
    return getattr(shapes, kind)(*whole, row['height'] * shapes.PLATE, *told)


def write():
    def table(rows):
        tidy = [{k: int(v) if isinstance(v, float) and v == int(v) else v for k, v in row.items() if k != 'kind'} for row in rows]
        return '[\n' + ',\n'.join('    ' + json.dumps(row) for row in tidy) + '\n  ]'
    text = '{\n  "parts": ' + table(parts.values()) + ',\n  "colours": ' + table(colours.values()) + '\n}\n'
    (Path(__file__).resolve().parents[2] / 'server/bricks/data/catalogue.json').write_text(text)
    print(len(parts), 'parts,', len(colours), 'colours')


if __name__ == '__main__':
    write()
