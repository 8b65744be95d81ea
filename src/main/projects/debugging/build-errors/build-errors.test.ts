/*
 * Feeds excerpts of build output to `parseFirstBuildError` and compares the one error it returns.
 * The first table has a row for each wording of a tool and checks the kind, the message and, where
 * the output gives one, the place. The second is about choice: output without an error, a banner
 * whose message comes later, and two errors of which one must win. Rows are compared as partial
 * objects, so a field that a row leaves out, such as `specifier`, may still be present in the
 * result.
 */
import { expect, it } from 'vitest'
import { parseFirstBuildError } from './parse-build-error.ts'

/**
 * Holds the fields that the rows for a missing file share. Line and column are left to the row,
 * because some outputs name only the importing file: in the Vite 6 row the importer comes from the
 * message itself, and the only numbered place is in a stack line, which is passed over.
 */
const missing = (importer: string, name: string) => ({
  kind: 'missing-file',
  message: `${importer} imports ${name}, but that file does not exist`,
  file: importer,
})

/** Taken from the output of each tool. */
it.each([
  [
    'Vite 8',
    `✗ Build failed in 223ms
error during build:
  Build failed with 1 error:

  [UNRESOLVED_IMPORT] Could not resolve './cart.js' in src/main.js
     ╭─[ src/main.js:1:22 ]`,
    { ...missing('src/main.js', './cart.js'), line: 1, column: 22 },
  ],
  [
    'Vite 6',
    `error during build:
Could not resolve "./cart.js" from "src/main.js"
file: /code/shop/src/main.js
    at getRollupError (file:///code/shop/node_modules/rollup/dist/es/shared/parseAst.js:356:41)`,
    missing('src/main.js', './cart.js'),
  ],
  [
    'esbuild',
    `✘ [ERROR] Could not resolve "./cart.js"

    src/main.js:1:21:
      1 │ import { cart } from "./cart.js"`,
    { ...missing('src/main.js', './cart.js'), line: 1 },
  ],
  [
    'webpack',
    `ERROR[ERR_WEBPACK_MODULE_NOT_FOUND] in ./src/main.js 1:0-32
Module not found: Error: Can't resolve './cart.js' in '/code/shop/src'
resolve './cart.js' in '/code/shop/src'`,
    { ...missing('src/main.js', './cart.js'), line: 1 },
  ],
  [
    'Next.js',
    `> Build error occurred
Error: Turbopack build failed with 1 error:
./app/page.jsx:1:1
Error: Module not found: Can't resolve './cart'
\u001b[31m\u001b[1m>\u001b[0m \u001b[90m1 |\u001b[0m import C from "./cart"`,
    missing('app/page.jsx', './cart'),
  ],
  [
    'TypeScript',
    `src/m.ts(1,19): error TS2307: Cannot find module './gone.js' or its corresponding type declarations.
src/m.ts(3,7): error TS2322: Type 'string' is not assignable to type 'number'.`,
    { ...missing('src/m.ts', './gone.js'), line: 1, column: 19 },
  ],
  [
    'Vite 8 without the package',
    `  Error: [vite]: Rolldown failed to resolve import "lodash-es" from "/code/shop/src/main.js".`,
    { kind: 'missing-module', message: 'Missing package "lodash-es"' },
  ],
  [
    'webpack without the package',
    "Module not found: Error: Can't resolve '@shop/cart' in '/code/shop/src'",
    { kind: 'missing-module', message: 'Missing package "@shop/cart"' },
  ],
  [
    'pytest without the package',
    `test_a.py:1: in <module>
    import requests_gone
E   ModuleNotFoundError: No module named 'requests_gone'`,
    { kind: 'missing-module', message: 'Missing package "requests_gone"' },
  ],
  [
    'cargo without the crate',
    `error[E0432]: unresolved import \`serde\`
 --> src/main.rs:1:5`,
    { kind: 'missing-module', message: 'Missing package "serde"' },
  ],
  [
    'go without the module',
    `main.go:5:2: no required module provides package github.com/ada/cart; to add it:
	go get github.com/ada/cart`,
    { kind: 'missing-module', message: 'Missing package "github.com/ada/cart"' },
  ],
  [
    'Vite 8 with wrong syntax',
    `  Build failed with 1 error:

  [PARSE_ERROR] Expected \`,\` or \`}\` but found \`.\`
     ╭─[ src/main.js:2:8 ]`,
    {
      kind: 'esbuild',
      message: 'Expected `,` or `}` but found `.`',
      file: 'src/main.js',
      line: 2,
      column: 8,
    },
  ],
  [
    'webpack with wrong syntax',
    `ERROR[ERR_WEBPACK_MODULE_PARSE] in ./src/main.js 2:7
Module parse failed: Unexpected token (2:7)
File was parsed as module type 'javascript/esm'.`,
    { kind: 'esbuild', message: 'Module parse failed: Unexpected token (2:7)', file: 'src/main.js', line: 2 },
  ],
  [
    'Vite 6 with a missing export',
    `error during build:
src/main.js (2:9): "b" is not exported by "src/b.js", imported by "src/main.js".
file: /code/shop/src/main.js:2:9`,
    { kind: 'next', message: expect.stringContaining('"b" is not exported'), file: 'src/main.js', line: 2 },
  ],
  [
    'pytest with wrong syntax',
    `/lib/python3.11/ast.py:50: in parse
    return compile(source, filename, mode, flags,
E     File "/code/shop/test_c.py", line 1
E       def test_c(:
E                  ^
E   SyntaxError: invalid syntax`,
    { kind: 'syntax', message: 'SyntaxError: invalid syntax', file: '/code/shop/test_c.py', line: 1 },
  ],
  [
    'TypeScript with a wrong type',
    "src/m.ts:3:7 - error TS2322: Type 'string' is not assignable to type 'number'.",
    {
      kind: 'ts',
      message: "Type 'string' is not assignable to type 'number'.",
      file: 'src/m.ts',
      line: 3,
      column: 7,
    },
  ],
  [
    'cargo with a wrong type',
    `   Compiling shop v0.1.0 (/code/shop)
error[E0308]: mismatched types
 --> src/main.rs:2:26`,
    { kind: 'unknown', message: 'mismatched types', file: 'src/main.rs', line: 2, column: 26 },
  ],
  [
    'go with an unknown name',
    `# shop
./main.go:7:14: undefined: total`,
    { kind: 'unknown', message: 'undefined: total', file: 'main.go', line: 7, column: 14 },
  ],
  [
    'pytest with a failed assertion',
    `E       AssertionError: total is wrong
E       assert 3 == 4

test_b.py:3: AssertionError`,
    { kind: 'unknown', message: 'AssertionError: total is wrong', file: 'test_b.py', line: 3 },
  ],
  [
    'pytest without the variable',
    "E   KeyError: 'DATABASE_URL'",
    { kind: 'env', message: 'Environment variable DATABASE_URL is not set' },
  ],
  [
    'a tool that names the variable',
    'error: Environment variable not found: DATABASE_URL.',
    { kind: 'env', message: 'Environment variable DATABASE_URL is not set' },
  ],
])('reads the error of %s', (_, output, error) => {
  expect(parseFirstBuildError(output)).toMatchObject(error)
})

// The last two rows hold the same two errors in opposite order. With the package first, it is
// found among the lines above the missing file and wins. With the file first, no lines stand above
// it, so the file itself is returned and the package below is ignored. In the row with the banner,
// the blank line is skipped and the text after it becomes the message.
it.each([
  ['', null],
  ['Found 0 errors.\nNo errors found. 1 warning: error handling is slow', null],
  ['Build error occurred\n\nNo page for /cart', { kind: 'next', message: 'No page for /cart' }],
  ['Cannot find package "a"\nCould not resolve "./b.js" from "c.js"', { kind: 'missing-module' }],
  ['Could not resolve "./b.js" from "c.js"\nCannot find package "a"', { kind: 'missing-file' }],
])('takes the error of %j that explains the failure', (output, error) => {
  // A null row needs its own check, because a partial match compares the fields of an object and
  // has nothing to compare here.
  const found = parseFirstBuildError(output)
  if (error) expect(found).toMatchObject(error)
  else expect(found).toBeNull()
})
