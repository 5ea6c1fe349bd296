import { Vector3 } from 'three';
import { blend, clouds, findCell, type Rgb, rgb, shade, smoothstep, wrap } from './noise';
import { look, type Panorama, toneMap } from './panoramas';

export interface Ball {
  photograph: string;
  /** What it mirrors when seen straight on. */
  mirror: Rgb;
  roughness: number;
  /** The colour under its gloss, by the spot's normal; a metal has none. */
  body?(normal: Vector3): Rgb;
  /** The colour that light takes on its way through, and how much that is scattered. */
  clear?: { tint: Rgb; roughness: number };
}

const TOWARDS_EYE = new Vector3(0, 0, 1);
const AWAY = new Vector3(0, 0, -1);
const GLASS = 1.5;
const SAMPLES = 400;
/** The sun would show as single specks among so few samples. */
const BRIGHTEST = 24;

/** The mean light from a cone of directions, spread evenly by a spiral; roughness 1 is all that a matte spot sees. */
function gather(panorama: Panorama, axis: Vector3, roughness: number): Rgb {
  const side = new Vector3(0.01, 1, 0.02).cross(axis).normalize();
  const up = axis.clone().cross(side);
  const count = roughness < 0.05 ? 24 : SAMPLES;
  const direction = new Vector3();
  const sum = [0, 0, 0];
  for (let sample = 0; sample < count; sample++) {
    const share = (sample + 0.5) / count;
    const [away, turn] = [roughness * Math.sqrt(share / (1 - share)), sample * 2.399963];
    direction
      .copy(axis)
      .addScaledVector(side, away * Math.cos(turn))
      .addScaledVector(up, away * Math.sin(turn));
    for (const [channel, light] of look(panorama, direction.normalize()).entries())
      sum[channel] += Math.min(light, BRIGHTEST) / count;
  }
  return [sum[0], sum[1], sum[2]];
}

/** The photograph as a surface of that roughness mirrors it. */
function blur(panorama: Panorama, roughness: number): Panorama {
  const width = roughness < 0.05 ? 512 : Math.max(16, 2 * Math.round(12 / roughness));
  const height = width / 2;
  const pixels = new Float32Array(width * height * 4);
  for (let at = 0; at < width * height; at++) {
    const turn = (((at % width) + 0.5) / width - 0.5) * 2 * Math.PI;
    const rise = ((Math.floor(at / width) + 0.5) / height - 0.5) * Math.PI;
    const axis = new Vector3(Math.cos(turn) * Math.cos(rise), Math.sin(rise), Math.sin(turn) * Math.cos(rise));
    pixels.set(gather(panorama, axis, roughness), at * 4);
  }
  return { width, height, pixels };
}

/** A ray that enters a ball leaves it turned by twice its bend. */
function passThrough(normal: Vector3): Vector3 {
  const sine = Math.hypot(normal.x, normal.y);
  const bend = 2 * (Math.asin(sine) - Math.asin(sine / GLASS));
  const inwards = new Vector3(-normal.x, -normal.y, 0).normalize();
  return AWAY.clone().multiplyScalar(Math.cos(bend)).addScaledVector(inwards, Math.sin(bend));
}

const multiply = (one: Rgb, other: Rgb): Rgb => [one[0] * other[0], one[1] * other[1], one[2] * other[2]];
const add = (one: Rgb, other: Rgb): Rgb => [one[0] + other[0], one[1] + other[1], one[2] + other[2]];

/** The picture of the ball, from 0 to 1 both ways; beyond its rim the rim goes on, so that no edge bleeds in. */
export function paintBall({ mirror, roughness, body, clear }: Ball, panorama: Panorama): (x: number, y: number) => Rgb {
  const gloss = blur(panorama, roughness);
  const inner = blur(panorama, clear?.roughness ?? 1);
  return (x, y) => {
    const normal = new Vector3(2 * x - 1, 1 - 2 * y, 0).clampLength(0, 0.985);
    normal.z = Math.sqrt(1 - normal.lengthSq());
    const fresnel = blend(mirror, [1, 1, 1], (1 - normal.z) ** 5);
    const mirrored = multiply(
      fresnel,
      look(
        gloss,
        normal
          .clone()
          .multiplyScalar(2 * normal.z)
          .sub(TOWARDS_EYE),
      ),
    );
    const through = clear ? multiply(clear.tint, look(inner, passThrough(normal))) : undefined;
    const own = body?.(normal) ?? [0, 0, 0];
    const below = through ? add(through, own) : multiply(own, look(inner, normal));
    return toneMap(add(mirrored, shade(below, 1 - fresnel[1])));
  };
}

const GLOSS: Rgb = [0.05, 0.05, 0.05];
const linear = (hex: number) => multiply(rgb(hex), rgb(hex));
const plastic = (color: number, roughness: number): Ball => ({
  photograph: 'warehouse',
  mirror: GLOSS,
  roughness,
  body: () => linear(color),
});
const metal = (mirror: Rgb, roughness: number, photograph: string): Ball => ({ photograph, mirror, roughness });

/** A twill of fibres that run two ways. */
function weave({ x, y, z }: Vector3): Rgb {
  const [u, v] = [(x * 15) / (1 + z), (y * 15) / (1 + z)];
  const isAlong = wrap(Math.floor(u) - Math.floor(v), 4) < 2;
  return shade([1, 1, 1.1], (isAlong ? 0.075 : 0.018) * Math.sin(Math.PI * wrap(isAlong ? v : u)));
}

function frost({ x, y, z }: Vector3): Rgb {
  const [u, v] = [x / (1 + z) / 2 + 0.5, y / (1 + z) / 2 + 0.5];
  const { inside } = findCell(u + clouds(u, v, 8, 3) * 0.02, v, { count: 4, seed: 3, scatter: 1, rounding: 0.002 });
  return shade([0.6, 0.85, 1], 0.25 + clouds(u, v, 5, 9) * 0.2 + (1 - smoothstep(0, 0.03, inside)) * 0.5);
}

/** By their folder among the pictures. */
export const BALLS: Readonly<Record<string, Ball>> = {
  'matcap/glass/glass1': {
    photograph: 'city',
    mirror: [0.1, 0.1, 0.1],
    roughness: 0.005,
    clear: { tint: [0.7, 0.9, 0.88], roughness: 0.005 },
  },
  'matcap/metal/gold1': metal([1, 0.62, 0.16], 0.16, 'warehouse'),
  'matcap/metal/metal1': metal([0.48, 0.52, 0.62], 0.08, 'warehouse'),
  'matcap/metal/metal2': metal([0.16, 0.17, 0.2], 0.2, 'warehouse'),
  'matcap/others/iceMatcap': {
    photograph: 'city',
    mirror: GLOSS,
    roughness: 0.03,
    body: frost,
    clear: { tint: [0.25, 0.5, 0.8], roughness: 0.25 },
  },
  'matcap/plastic/plastic1': plastic(0xd8251c, 0.02),
  'matcap/plastic/plastic2': plastic(0x1f6fe0, 0.1),
  'matcap/plastic/plastic3': plastic(0xf4f1ea, 0.25),
  'metal-maps/aluminium': metal([0.8, 0.86, 1], 0.3, 'warehouse'),
  'metal-maps/carbon': { photograph: 'warehouse', mirror: GLOSS, roughness: 0.03, body: weave },
  'metal-maps/copper': metal([0.95, 0.4, 0.22], 0.04, 'city'),
  'metal-maps/gold': metal([1, 0.66, 0.18], 0.005, 'esplanade'),
  'metal-maps/silver': metal([0.96, 0.95, 0.92], 0.005, 'city'),
};
