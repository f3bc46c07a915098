"""The studio's parts as plain triangles, for scenes.py:  blender -b -P meshes.py -- OUT.npz"""
from pathlib import Path
import sys
sys.dont_write_bytecode = True
sys.path.insert(0, str(Path(__file__).resolve().parents[1] / 'studio'))
import numpy as np
import meshes as studio, parts
from shapes import ROOF, UP
from solids import rod


def with_pits(number):
    """As moulded: beneath each stud, on the inside, is a small pit."""
    shape = parts.shape(number)
    if shape.hollow: shape.hollow += [rod(x, y, 1.3, z - ROOF - .1, z + .5) for (x, y, z), way, pierced in shape.studs if way == UP and not pierced]
    return studio.build(shape)


def triangles(number):
    """Corners and normals, three of each a triangle, and whether it is rubber."""
    mesh = with_pits(number)
    mesh.calc_loop_triangles()
    mesh.calc_normals_split()
    count = len(mesh.loop_triangles)
    points, corners, normals, material = np.empty(len(mesh.vertices) * 3, 'f'), np.empty(count * 3, 'i'), np.empty(count * 9, 'f'), np.empty(count, 'i')
    mesh.vertices.foreach_get('co', points)
    mesh.loop_triangles.foreach_get('vertices', corners)
    mesh.loop_triangles.foreach_get('split_normals', normals)
    mesh.loop_triangles.foreach_get('material_index', material)
    return {'corners': points.reshape(-1, 3)[corners].reshape(-1, 3, 3), 'normals': normals.reshape(-1, 3, 3), 'rubber': (material > 0).astype('u1')}


np.savez(sys.argv[-1], **{f'{number} {key}': value for number in parts.parts for key, value in triangles(number).items()})
