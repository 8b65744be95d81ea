import type { DocSection } from '../../../../shared/page-text/sections.ts'

/** "Windows" alone also names the windows of an app, so it counts only in the phrases that mean the system. */
const NON_MAC_HEADING_RE =
  /\b(?:linux|ubuntu|android|chrome ?os|chromebook|(?:for|on|in|using) (?:your |an? )?(?:ms |microsoft )?(?:windows|pc|ipad|iphone|ios)|windows (?:\d+|pcs?|keyboards?|(?:keyboard )?shortcuts|hotkeys|users?|only|version))\b|^(?:ms |microsoft )?(?:windows|pc|ios)\b\W*$|\(windows\b|\bwindows ?\//i

/** The sections under a heading about another system, down to the next heading of its level. */
export function nonMacSections(sections: readonly DocSection[]): Set<DocSection> {
  const skipped = new Set<DocSection>()
  const open: DocSection[] = []
  for (const section of sections) {
    if (section.level > 0) {
      while (open.length > 0 && open.at(-1)!.level >= section.level) open.pop()
      open.push(section)
    }
    if (open.some(({ heading }) => NON_MAC_HEADING_RE.test(heading) && !/mac/i.test(heading)))
      skipped.add(section)
  }
  return skipped
}
