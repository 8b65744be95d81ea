/*
 * Picks the fenced code blocks that address an application in AppleScript, each with the heading
 * of its section.
 */
import type { DocSection } from '../../../../shared/page-text/sections.ts'

interface AppleScriptSnippet {
  code: string
  section: string
}

/**
 * Measured on the trimmed code. A longer script is dropped whole, since a cut one could not run.
 */
const CODE_MAX = 600

/** The fenced blocks of code in a text. */
export const codeBlocks = (body: string): string[] =>
  Array.from(body.matchAll(/^[^\S\n]*```[^\n]*\n([\s\S]*?)```/gm), ([, code = '']) => code)

export function extractAppleScript(sections: readonly DocSection[]): AppleScriptSnippet[] {
  return sections.flatMap(({ heading, body }) =>
    codeBlocks(body)
      .map((code) => code.trim())
      .filter((code) => code.length <= CODE_MAX && /\btell application\b/i.test(code))
      .map((code) => ({ code, section: heading })),
  )
}
