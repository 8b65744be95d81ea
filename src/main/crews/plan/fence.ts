const FENCE = '"""'

/** The text without anything that could end the fence around it. */
export const unfenced = (text: string): string => text.replace(/"{3,}/g, '"')

/** The lines of a text that a model must read as one quotation. */
export const fenced = (text: string): string[] => [FENCE, text, FENCE]
