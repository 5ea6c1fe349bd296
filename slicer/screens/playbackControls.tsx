import type { GeometryBuilder } from '../preview/geometryBuilder';
import { formatPrintTime, Playback } from '../preview/playback';
import type { Sliced } from '../preview/sliced';
import { inBuildFolder } from '../state/page';
import { CheckBox, Picker, RangeInput } from './controls/basics';
import { useModel, useObserved } from './hooks';

const SPEEDS = ['1', '2', '10', '100', '1000'].map((id) => ({ id, name: `${id}x` }));

function Controls({ playback }: { playback: Playback }) {
  useObserved(playback.onChange);
  const { builder, sliced, isPlaying } = playback;
  const toggle = () => (isPlaying ? playback.stop() : playback.start());
  return (
    <section className="playback" aria-label="Playback">
      <RangeInput
        aria-label="Print position"
        min="0"
        max="1"
        step="0.001"
        value={builder.pos}
        onChange={({ target }) => playback.setPosition(target.valueAsNumber)}
        onPointerDown={() => playback.setDragging(true)}
        onPointerUp={() => playback.setDragging(false)}
        onPointerCancel={() => playback.setDragging(false)}
      />
      {/* It acts on the press; a click without one comes from the keyboard. */}
      <button
        type="button"
        className="small-button"
        onPointerDown={toggle}
        onClick={({ detail }) => detail === 0 && toggle()}
      >
        <img
          src={inBuildFolder(`assets/icons/${isPlaying ? 'pause' : 'play'}.svg`)}
          alt={isPlaying ? 'Pause' : 'Play'}
        />
      </button>
      <span className="playback-time">
        Printing time: {formatPrintTime(builder.pos * builder.timeTotal)} / {formatPrintTime(builder.timeTotal)}
      </span>
      <span className="playback-speed">
        Playback Speed
        <Picker
          aria-label="Playback Speed"
          entries={SPEEDS}
          value={String(sliced.simulationSpeed)}
          onChange={(speed) => playback.setSpeed(Number(speed))}
        />
      </span>
      <CheckBox
        id="checkGrayout"
        checked={builder.getGrayoutCompletedLayers()}
        onChange={(isOn) => playback.setGrayout(isOn)}
      >
        {' Grayout completed layers'}
      </CheckBox>
      <CheckBox
        id="checkShowTravel"
        checked={builder.getShowTravel()}
        onChange={(isOn) => playback.setShowTravel(isOn)}
      >
        {' Show travel'}
      </CheckBox>
      {sliced.materialAmount !== undefined && (
        <span className="playback-filament">Filament used: {sliced.materialAmount.toFixed(1)} m</span>
      )}
    </section>
  );
}

export function ControlsUI({ sliced, builder }: { sliced: Sliced; builder: GeometryBuilder }) {
  const playback = useModel(() => new Playback(sliced.renderer, sliced, builder));
  return playback && <Controls playback={playback} />;
}
