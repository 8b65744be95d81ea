/*
 * Runs whole programs through showTree and compares the resulting tree, so tokens, names, schemas
 * and bounds are tested together. Damaged programs keep the parts that can be read, and those
 * beyond a bound give undefined.
 */
import { expect, test } from 'vitest'
import { showTree } from './parse-show.ts'

const note = (text: string) => ({ type: 'element', typeName: 'Note', props: { text } })
const stack = (...children: unknown[]) => ({ type: 'element', typeName: 'Stack', props: { children } })

// In the cycle, `root` and `a` are both still being resolved inside the inner Stack, so its two
// items vanish and an empty Stack remains. The last three programs stay below the limit on program
// length, so other bounds must stop them: nesting depth, values counted per use (nine times more
// on each level), and total text, where 99 uses of 9,000 characters pass 20,000.
test.each([
  ['a later name', 'root = Stack([a, "bare"])\na = Note("one")', stack(note('one'), 'bare')],
  ['no root', 'a = Note("one")\nb = Stack([a])\nc = Stack([])', stack(note('one'))],
  [
    'fences, comments and a call over several lines',
    '```ui\n// the picture\nroot = Stack([\n  Note("a = \\"b\\" // #1"), # why\n])\n```',
    stack(note('a = "b" // #1')),
  ],
  ['a bad optional prop and an extra argument', 'root = Stack([], "sideways", 3)', stack()],
  [
    'unknown and incomplete calls',
    'root = Stack([Video("x"), toString(), Note(), Note("one")])',
    stack(note('one')),
  ],
  ['a malformed statement', 'root = Stack([a, b])\na = Note("one"]\nb = Note("two")', stack(note('two'))],
  ['missing last brackets', 'root = Stack([a, Note("two"\na = Note("one"', stack(note('one'), note('two'))],
  ['a cycle of names', 'root = Stack([a])\na = Stack([root, a])', stack(stack())],
  ['an object that poses as an element', 'root = {type: "element", typeName: "Table"}', undefined],
  ['prose', 'Here is a picture.', undefined],
  ['deep nesting', `root = Stack(${'['.repeat(9000)}${']'.repeat(9000)})`, undefined],
  [
    'names that expand exponentially',
    `root = Stack(a0)\n${Array.from({ length: 12 }, (_, n) => `a${n} = [${Array(9).fill(`a${n + 1}`)}]`).join('\n')}`,
    undefined,
  ],
  [
    'a long text that is used many times',
    `root = Flow([${Array(99).fill('a')}])\na = "${'x'.repeat(9000)}"`,
    undefined,
  ],
])('reads a program with %s', (_, program, tree) => {
  expect(showTree(program)).toEqual(tree)
})
