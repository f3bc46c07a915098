"""The geometry of all parts. Needs only Python; meshes.py creates the Blender meshes.

`shape.py` has what parts have in common, `outlines.py` and `solids.py` simple geometry. In the other modules, each
function creates one kind of part. It takes width `w` and depth `d` in studs and height `h` in millimetres, and
returns a `Shape` `s` in millimetres. The origin is the centre of the part's underside; x runs along the width, y
along the depth. The front is at -y, and slopes fall towards it."""
from .shape import PITCH, PLATE
