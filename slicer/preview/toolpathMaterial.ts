import { Color, DoubleSide, ShaderMaterial } from 'three';
import { LineType } from '../../platform/slicing-engine/schema';

const COLORS: Record<Exclude<LineType, LineType.NumPrintFeatureTypes>, number> = {
  [LineType.NoneType]: 0xb0b0b0,
  [LineType.OuterWall]: 0xf0573c,
  [LineType.InnerWall]: 0x4cbb5a,
  [LineType.Skin]: 0xf7d13e,
  [LineType.Support]: 0x4fc3dc,
  [LineType.SkirtBrim]: 0x3f74e0,
  [LineType.Infill]: 0xa65fd9,
  [LineType.SupportInfill]: 0x86d7e8,
  [LineType.MoveCombing]: 0x1f3f9e,
  [LineType.MoveRetraction]: 0xc2188c,
  [LineType.SupportInterface]: 0x1f8f96,
};

export interface ReplayUniforms {
  uLayerId: { value: number };
  uSeqId: { value: number };
  uGrayPrevLayers: { value: boolean };
  uShowTravel: { value: boolean };
}

const vertexShader = /* glsl */ `
  #include <common>
  #include <logdepthbuf_pars_vertex>
  attribute float aLayerId;
  attribute float aSeqId;
  attribute float aLineType;
  uniform float uLayerId;
  uniform float uSeqId;
  uniform bool uGrayPrevLayers;
  uniform bool uShowTravel;
  uniform vec3 uColors[${LineType.NumPrintFeatureTypes}];
  flat varying vec3 vColor;
  flat varying float vIsAhead;
  centroid varying vec3 vNormal;

  const vec3 GRAY = vec3(0.62);
  // Half a travel's width, as a share of its distance from the camera: about half a pixel.
  const float HALF_LINE = 0.0007;

  void main() {
    int type = int(aLineType);
    bool isTravel = type == ${LineType.MoveCombing} || type == ${LineType.MoveRetraction};
    vec4 seen = modelViewMatrix * vec4(position, 1.0);
    vNormal = normalMatrix * normal;
    if (isTravel) {
      seen.xyz += normalize(cross(vNormal, seen.xyz)) * HALF_LINE * length(seen.xyz);
      vNormal = vec3(0.0, 0.0, 1.0);
    }
    vColor = uGrayPrevLayers && aLayerId < uLayerId ? GRAY : uColors[type];
    vIsAhead = float(aLayerId == uLayerId && aSeqId > uSeqId);
    bool isHidden = aLayerId > uLayerId || (isTravel && !uShowTravel);
    gl_Position = isHidden ? vec4(2.0, 2.0, 2.0, 1.0) : projectionMatrix * seen;
    #include <logdepthbuf_vertex>
  }
`;

const fragmentShader = /* glsl */ `
  #include <logdepthbuf_pars_fragment>
  flat varying vec3 vColor;
  flat varying float vIsAhead;
  centroid varying vec3 vNormal;

  const vec3 LIGHT = normalize(vec3(-0.35, 0.6, 0.72));
  const vec3 HALFWAY = normalize(LIGHT + vec3(0.0, 0.0, 1.0));

  void main() {
    if (vIsAhead > 0.5) discard;
    #include <logdepthbuf_fragment>
    vec3 normal = normalize(vNormal);
    float lit = 0.45 + 0.55 * abs(dot(normal, LIGHT));
    float gloss = 0.16 * pow(max(dot(normal, HALFWAY), 0.0), 24.0);
    gl_FragColor = vec4(vColor * lit + gloss, 1.0);
  }
`;

/** Shows the print up to the replay's layer and step, which counts as printed. */
export const createMaterial = (uniforms: ReplayUniforms): ShaderMaterial =>
  new ShaderMaterial({
    uniforms: { ...uniforms, uColors: { value: Object.values(COLORS).map((color) => new Color(color)) } },
    vertexShader,
    fragmentShader,
    side: DoubleSide,
  });
