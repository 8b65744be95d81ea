const WITH_INPUT = [
  ...['menu', 'uimap', 'axfind', 'textmarkers', 'textbounds'],
  ...['dialogfile', 'localsource', 'filefind', 'ffwin'],
]

/** Only these read their input: callers of the others may leave it open for ever. */
export const readsInput = ([word = '', ...args]: readonly string[]): boolean =>
  WITH_INPUT.includes(word) ||
  (word === 'ocr' && args.includes('-')) ||
  (word === 'pbstate' && args.includes('--field')) ||
  (word === 'console' && args[0] === 'write')
