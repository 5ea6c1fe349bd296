/** Neurons, and so colours of the palette. */
const NEURONS = 256;
const CYCLES = 100;
const PRIMES = [499, 491, 487, 503];
const SMALLEST_PICTURE = 3 * 503;

/** Colours are learnt 16 times larger than they are. */
const SCALE = 16;
const FREQUENCY_SHARE = 1 / 1024;
const BIAS_SHARE = 65536 / 1024;
const FIRST_RADIUS = NEURONS / 8;
const FIRST_RATE = 1024;

/** Finds the 256 colours that stand best for those of a picture: a line of neurons that learns from its pixels. */
export class NeuQuant {
  readonly #network = new Float64Array(NEURONS * 3);
  readonly #bias = new Float64Array(NEURONS);
  readonly #frequency = new Float64Array(NEURONS).fill(1 / NEURONS);
  /** The palette by its middle channel, and for each value of that where to begin the search. */
  #sorted = new Uint8Array(0);
  readonly #order = new Uint8Array(NEURONS);
  readonly #starts = new Uint16Array(256);
  readonly #known = new Map<number, number>();

  /** Red, green and blue of every pixel; about one in `sample` is looked at. */
  constructor(
    private readonly pixels: Uint8Array,
    private readonly sample: number,
  ) {
    for (let neuron = 0; neuron < NEURONS; neuron++) this.#network.fill(neuron * SCALE, neuron * 3, neuron * 3 + 3);
  }

  /** The palette, three bytes a colour. */
  process(): Uint8Array {
    this.#learn();
    const palette = Uint8Array.from(this.#network, (value) => Math.min(255, Math.max(0, Math.round(value / SCALE))));
    this.#index(palette);
    return palette;
  }

  /** The number of the palette's nearest colour. */
  map(red: number, green: number, blue: number): number {
    const key = (red << 16) | (green << 8) | blue;
    let found = this.#known.get(key);
    if (found === undefined) {
      found = this.#search(red, green, blue);
      this.#known.set(key, found);
    }
    return found;
  }

  #learn(): void {
    const { pixels } = this;
    const { length } = pixels;
    const isSmall = length < SMALLEST_PICTURE;
    const sample = isSmall ? 1 : Math.max(1, Math.round(this.sample));
    const step = isSmall ? 3 : 3 * (PRIMES.find((prime) => length % prime !== 0) ?? PRIMES[3]);
    const count = Math.floor(length / (3 * sample));
    const perCycle = Math.max(1, Math.floor(count / CYCLES));
    const decay = 30 + (sample - 1) / 3;
    let [rate, radius] = [FIRST_RATE, FIRST_RADIUS * 64];
    let reach = radius >> 6;
    let place = 0;
    for (let seen = 1; seen <= count; seen++) {
      const colour = [pixels[place] * SCALE, pixels[place + 1] * SCALE, pixels[place + 2] * SCALE] as const;
      const winner = this.#contest(colour);
      this.#move(winner, colour, rate / FIRST_RATE);
      for (let away = 1; away < reach; away++) {
        const share = (rate / FIRST_RATE) * ((reach * reach - away * away) / (reach * reach));
        if (winner + away < NEURONS) this.#move(winner + away, colour, share);
        if (winner - away >= 0) this.#move(winner - away, colour, share);
      }
      place = (place + step) % length;
      if (seen % perCycle !== 0) continue;
      rate -= rate / decay;
      radius -= radius / 30;
      reach = radius >> 6 <= 1 ? 0 : radius >> 6;
    }
  }

  #move(neuron: number, [red, green, blue]: readonly [number, number, number], share: number): void {
    const [network, at] = [this.#network, neuron * 3];
    network[at] -= share * (network[at] - red);
    network[at + 1] -= share * (network[at + 1] - green);
    network[at + 2] -= share * (network[at + 2] - blue);
  }

  /** Neurons that win often are held back, so that rare colours get one too. */
  #contest([red, green, blue]: readonly [number, number, number]): number {
    const [network, bias, frequency] = [this.#network, this.#bias, this.#frequency];
    let [nearest, nearestDistance, winner, winnerDistance] = [0, Infinity, 0, Infinity];
    for (let neuron = 0; neuron < NEURONS; neuron++) {
      const at = neuron * 3;
      const distance =
        Math.abs(network[at] - red) + Math.abs(network[at + 1] - green) + Math.abs(network[at + 2] - blue);
      if (distance < nearestDistance) [nearest, nearestDistance] = [neuron, distance];
      const biased = distance - bias[neuron] * SCALE;
      if (biased < winnerDistance) [winner, winnerDistance] = [neuron, biased];
      const decline = frequency[neuron] * FREQUENCY_SHARE;
      frequency[neuron] -= decline;
      bias[neuron] += decline * 1024;
    }
    frequency[nearest] += FREQUENCY_SHARE;
    bias[nearest] -= BIAS_SHARE / 64;
    return winner;
  }

  #index(palette: Uint8Array): void {
    const order = Array.from({ length: NEURONS }, (_, neuron) => neuron).sort(
      (one, other) => palette[one * 3 + 1] - palette[other * 3 + 1],
    );
    this.#order.set(order);
    this.#sorted = Uint8Array.from(order.flatMap((neuron) => [...palette.subarray(neuron * 3, neuron * 3 + 3)]));
    let next = 0;
    for (let green = 0; green < 256; green++) {
      while (next < NEURONS - 1 && this.#sorted[next * 3 + 1] < green) next++;
      this.#starts[green] = next;
    }
  }

  /** Outwards from the middle channel, until that alone is farther away than the best. */
  #search(red: number, green: number, blue: number): number {
    const sorted = this.#sorted;
    let [best, least] = [0, Infinity];
    let [up, down] = [this.#starts[green], this.#starts[green] - 1];
    while (up < NEURONS || down >= 0) {
      for (const place of [up, down]) {
        if (place < 0 || place >= NEURONS) continue;
        const at = place * 3;
        const away = Math.abs(sorted[at + 1] - green);
        if (away >= least) {
          if (place === up) up = NEURONS;
          else down = -1;
          continue;
        }
        const distance = away + Math.abs(sorted[at] - red) + Math.abs(sorted[at + 2] - blue);
        if (distance < least) [best, least] = [place, distance];
      }
      up++;
      down--;
    }
    return this.#order[best];
  }
}
