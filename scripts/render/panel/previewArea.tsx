import { type CSSProperties, useEffect, useState } from 'react';
import { ReactCrop } from 'react-image-crop';
import cropStyles from 'react-image-crop/dist/ReactCrop.css?inline';
import type { ElementReference, RenderPanelProps } from '../contracts';

const FLOATING_FROM = 50;

/** Once the panel is scrolled, the preview stands beside it: every setting shows its effect. */
function useFloating(placeholder: ElementReference): CSSProperties | undefined {
  const [place, setPlace] = useState<CSSProperties>();
  useEffect(() => {
    const container = placeholder.current?.closest('.sidebar-tabs-content-container');
    if (!container) return;
    const follow = ({ target }: Event) => {
      if (!(target instanceof Element) || !target.contains(placeholder.current)) return;
      const { top, width } = container.getBoundingClientRect();
      setPlace((before) =>
        target.scrollTop > FLOATING_FROM ? (before ?? { top: top + 4, left: width + 6 }) : undefined,
      );
    };
    // It is the panel's body in it that scrolls, and that event does not bubble.
    container.addEventListener('scroll', follow, true);
    return () => container.removeEventListener('scroll', follow, true);
  }, [placeholder]);
  return place;
}

export function PreviewArea(props: RenderPanelProps) {
  const { preview_placeholder, preview_css_width: width, preview_css_height: height } = props;
  const floating = useFloating(preview_placeholder);
  const isLocked = props.state3 === 'final' || props.state !== 'ok';
  return (
    <div
      ref={preview_placeholder}
      className="render-preview-place"
      style={{ height: props.preview_height / devicePixelRatio }}
    >
      <style>{cropStyles}</style>
      <div className={`render-preview ${floating ? 'render-floating' : ''}`} style={{ width, height, ...floating }}>
        <ReactCrop
          crop={props.crop}
          aspect={props.crop_aspect}
          minWidth={1}
          minHeight={1}
          keepSelection
          disabled={isLocked}
          onChange={(crop) => isLocked || props.onChange({ crop })}
        >
          <div ref={props.preview_canvas_container} style={{ width, height }} />
        </ReactCrop>
      </div>
    </div>
  );
}
