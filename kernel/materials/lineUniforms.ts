/*
 * Adds the program's own uniforms to the wide-line shader of three.js, for line materials created
 * after this module has loaded.
 */
import { Color, type IUniform, ShaderLib, UniformsLib, UniformsUtils } from 'three';
import 'three/addons/lines/LineMaterial.js';
import '../base/constants';

/** What every wide line of the program carries beside the library's own uniforms. */
const LINE_UNIFORMS = {
  wireframe: { value: 1 },
  objectMode: { value: false },
  opacity: { value: 1 },
  lightAmount: { value: 0.125 },
  ink: { value: new Color(0, 0, 0) },
  selectionColor1: { value: new Color(0.4, 0.84, 0.4) },
  selectionColor3: { value: new Color(1, 1, 0) },
  selectionLightColor: { value: new Color(0, 0, 0) },
  highlightLightColor: { value: new Color(0, 0, 0) },
  selected: { value: 0 },
};

Object.assign(UniformsLib, { line: { ...Reflect.get(UniformsLib, 'line'), ...LINE_UNIFORMS } });
const library: Record<string, { uniforms: Record<string, IUniform> }> = ShaderLib;
// The shader's uniforms were put together when LineMaterial.js was loaded, so extending
// `UniformsLib` alone would not reach them. `merge` clones the values, and on equal names the
// later set wins.
library.line.uniforms = UniformsUtils.merge([library.line.uniforms, LINE_UNIFORMS]);
