"""The studio's parts as plain triangles, for scenes.py:  blender -b -P meshes.py -- OUT.npz"""
from pathlib import Path
import sys
sys.dont_write_bytecode = True
sys.path.insert(0, str(Path(__file__).resolve().parents[1] / 'studio'))
import numpy as np
import meshes as studio, parts


def triangles(number):
    """Corners and normals, three of each a triangle, and whether it is rubber."""
    mesh = studio.mesh(number)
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
