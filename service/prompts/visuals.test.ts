/*
 * Checks that the example program parses without loss and that tool schemas are printed as plain
 * types.
 */
import { expect, it } from 'vitest'
import { showTree } from '../../src/shared/answers/show/parse-show.ts'
import { toolsPrompt } from './planner-tools.ts'
import { SHOW_EXAMPLE } from './visuals.ts'

it('teaches an example that the parser takes whole', () => {
  // Finds each word directly before an opening parenthesis. The example has eight such calls, so
  // eight nodes must come out.
  const calls = SHOW_EXAMPLE.match(/\w+(?=\()/g)
  expect(JSON.stringify(showTree(SHOW_EXAMPLE)).match(/typeName/g)).toHaveLength(calls!.length)
})

it("writes the cleaning schemas as plain types, without the schema library's own words", () => {
  const prompt = toolsPrompt(['answer'])
  expect(prompt).toContain(
    '{kind: "checklist", title: string, items: {text: string, done?: boolean, tag?: string}[]}',
  )
  expect(prompt).not.toMatch(/: (?:pipe|transform|catch|union|literal|optional|unknown)\b/)
})
