export interface Location {
  file: string
  line?: number
  column?: number
}

const PATH = String.raw`((?:[A-Za-z]:)?[^\s:"'()[\]│]*[^\s:"'()[\]│.]\.[A-Za-z]\w{0,5})`
const FORMS = [
  // "src/main.js:1:21", "--> src/main.rs:1:1", and webpack's "./src/main.js 2:7"
  new RegExp(`(?:^|[\\s([])${PATH}[: ](\\d+):(\\d+)`),
  // TypeScript's "src/cart.ts(3,7): error"
  new RegExp(`^${PATH}\\((\\d+),(\\d+)\\)`),
  // "src/main.js (2:9)"
  new RegExp(`(?:^|\\s)${PATH} \\((\\d+):(\\d+)\\)`),
  // Python's 'File "/code/cart.py", line 3' and "test_cart.py:3: AssertionError"
  /\bFile "([^"]+)", line (\d+)/,
  new RegExp(`^${PATH}:(\\d+): `),
]
/** A line of a stack shows where the tool failed, not the project. */
const STACK_LINE = /^\s*at .*[:(]|node_modules|site-packages|lib\/python\d/

const withoutDot = (file: string): string => file.replace(/^\.[\\/]/, '')

function locationIn(line: string): Location | null {
  if (STACK_LINE.test(line)) return null
  const [, file, row, column] = FORMS.map((form) => form.exec(line)).find((match) => match !== null) ?? []
  if (!file) return null
  return { file: withoutDot(file), line: Number(row), ...(column && { column: Number(column) }) }
}

/** The place of an error: on its own line, in one of the next five, or in one of the `before` lines above it. */
export function locationNear(lines: readonly string[], index: number, before = 2): Location | null {
  const above = lines.slice(Math.max(0, index - before), index).reverse()
  const near = [...lines.slice(index, index + 6), ...above]
  for (const line of near) {
    const found = locationIn(line)
    if (found) return found
  }
  return null
}
