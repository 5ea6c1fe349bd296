/** Runs from a time on, at a speed. Times are seconds, the ticks come with the clock of the page. */
export class PlayClock {
  speed = 1;
  #start: number | undefined;

  constructor(private readonly now = () => performance.now()) {}

  get isPlaying(): boolean {
    return this.#start !== undefined;
  }

  /** Goes on from this time. */
  play(time: number): void {
    this.#start = this.now() - (1000 * time) / this.speed;
  }

  pause(): void {
    this.#start = undefined;
  }

  /** The time was set from elsewhere, or the speed. */
  follow(time: number): void {
    if (this.isPlaying) this.play(time);
  }

  read(): number {
    return this.#start === undefined ? 0 : ((this.now() - this.#start) / 1000) * this.speed;
  }
}
