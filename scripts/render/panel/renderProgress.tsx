import { useEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { text } from '../../core/texts';
import type { RenderPanelProps } from '../contracts';
import { IconButton } from './widgets';

export function ProgressBar({ share }: { share: number }) {
  return (
    <div className="render-bar">
      <div style={{ width: `${100 * share}%` }} />
    </div>
  );
}

function describeWork({ state2, state4 }: RenderPanelProps, share: number): string {
  const percent = Math.floor(100 * share);
  if (state2 === 'denoising') return text('render/progress/denoising');
  if (state2 !== 'rendering') return '';
  return state4 === 'render'
    ? text('render/progress/rendering', { percent })
    : text('render/progress/baking', { percent });
}

/** Hears of the progress itself, so that a frame does not draw the whole panel anew. */
export function RenderProgress(props: RenderPanelProps) {
  const { progress, state2 } = props;
  const [share, setShare] = useState(0);
  useEffect(() => {
    progress.on('progress', setShare);
    return () => progress.off('progress', setShare);
  }, [progress]);
  return (
    <div className="render-progress" data-state={state2}>
      <div>
        {describeWork(props, share)}
        <ProgressBar share={share} />
      </div>
      {props.state4 === 'render' && (
        <IconButton icon="crv-icon-close-animation" name={text('render/final/discard')} onClick={props.discard_final} />
      )}
      {state2 === 'rendering' && (
        <button type="button" className="btn" onClick={props.denoise}>
          {text('render/progress/denoise')}
        </button>
      )}
      {state2 === 'denoised' && (
        <button type="button" className="btn" onClick={props.render_more}>
          {text('render/progress/more')}
        </button>
      )}
    </div>
  );
}

/** The final picture, over the view. */
export function FinalOverlay(props: RenderPanelProps) {
  return createPortal(
    <div className="render-final">
      <div ref={props.finalRenderCanvasContainer} className="render-final-picture" />
      <div className="render-final-bar">
        <RenderProgress {...props} />
        <button type="button" className="btn btn-main" onClick={props.save_image}>
          <i className="crv-icon-download" />
          {text('render/final/save')}
        </button>
      </div>
    </div>,
    props.finalRenderContainer,
  );
}
