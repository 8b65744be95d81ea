const FITTING_COLUMNS = 5

/**
 * The least width of a table's cell. Without it a column of long texts becomes as narrow as its longest word, and a date
 * breaks at its hyphens, which may be wider than a digit. A table with many columns scrolls anyway, so its cells need
 * not be narrow.
 */
export const cellWidth = (text: string, columns: number) => ({
  minWidth: `${Math.min(text.length + 1, columns > FITTING_COLUMNS ? 24 : 12)}ch`,
})
