/** Within the deployment. */
export const FONTS_FOLDER = 'scripts/fonts';

export const DEFAULT_FONT = 'gentilis';

/** The id is the name of the file without "_regular". */
export const BUILT_IN_FONTS = (
  [
    ['cinzel', 'Cinzel', 'Regular'],
    ['comic_neue', 'Comic Neue', 'Regular'],
    ['gentilis', 'Gentium Book Basic', 'Regular'],
    ['gentilis', 'Gentium Book Basic', 'Bold'],
    ['helvetiker', 'Arimo', 'Regular'],
    ['helvetiker', 'Arimo', 'Bold'],
    ['josefin_slab', 'Josefin Slab', 'Regular'],
    ['kameron', 'Kameron', 'Regular'],
    ['montserrat', 'Montserrat', 'Regular'],
    ['niconne', 'Niconne', 'Regular'],
    ['optimer', 'Philosopher', 'Regular'],
    ['optimer', 'Philosopher', 'Bold'],
    ['poppins', 'Poppins', 'Regular'],
    ['raleway', 'Raleway', 'Regular'],
    ['roboto', 'Roboto', 'Regular'],
  ] as const
).map(([name, family, style]) => ({
  id: style === 'Bold' ? `${name}_bold` : name,
  file: `${name}_${style.toLowerCase()}.typeface.json`,
  family,
  style,
}));
