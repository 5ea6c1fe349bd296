const PANEL_FIELDS = ':is(input, select, textarea):not(.drawinginput, .measurementsinput)';

/** Fields of panels keep their own Enter, Tab and Esc; of these, a switch only needs Tab. */
export const isKeyOfField = ({ target, key }: KeyboardEvent): boolean =>
  target instanceof Element && target.matches(PANEL_FIELDS) && (key === 'Tab' || !target.matches('[type=checkbox]'));

/** The same for tools whose panels also have buttons to press by Enter. */
export const isKeyOfControl = (event: KeyboardEvent): boolean =>
  event.target instanceof HTMLButtonElement || isKeyOfField(event);
