import 'three';
import 'three-mesh-bvh';
