/** ASCII only, so that no text encoding between here and the page can change it. */
const literal = (input: unknown): string =>
  JSON.stringify(input).replace(/[^ -~]/g, (unit) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`)

/** An expression that calls a bundled script. The input is a JSON literal, so no value can change the code. */
export const callOf = (source: string, input: object = {}): string => `${source}(${literal(input)})`

/** An expression that evaluates to the script's result as JSON text. */
export const jsonCallOf = (source: string, input?: object): string =>
  `JSON.stringify(${callOf(source, input)})`
