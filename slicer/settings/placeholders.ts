/** Fills "{name}" in a start or end code. One that names no setting may stay only in a comment. */
export function fillPlaceholders(code: string, settings: Readonly<Record<string, string>>): string {
  return code.replace(/\{([^{}\n]*)\}/g, (placeholder, id: string, at: number) => {
    if (Object.hasOwn(settings, id)) return settings[id];
    if (code.slice(code.lastIndexOf('\n', at) + 1, at).includes(';')) return placeholder;
    throw new Error(
      `The placeholder ${placeholder} names no setting. Correct it in the printer's start or end code, or take it out.`,
    );
  });
}

/** The settings as the engine needs them: with their values in the printer's codes. */
export const withFilledCodes = (settings: Readonly<Record<string, string>>): Record<string, string> => ({
  ...settings,
  machine_start_gcode: fillPlaceholders(settings['machine_start_gcode'], settings),
  machine_end_gcode: fillPlaceholders(settings['machine_end_gcode'], settings),
});
