import type { ArtifactDraft } from '../tool-contract.ts'
import type { AskLog } from './deps.ts'

const LINKS_MAX = 40
const URL_IN_TEXT = /https?:\/\/[^\s<>"'`\\]+/gi

export type Artifacts = ReturnType<typeof createArtifacts>

/** The outputs that an ask saved, and the web addresses that its steps touched. */
export function createArtifacts(askId: string, said: string, log: AskLog) {
  const ids: string[] = []
  const texts = new Map<string, string>()
  const links = new Map<string, string>()

  function save({ kind, title, text, ref }: ArtifactDraft): string {
    const id = `a-${askId.slice(0, 6)}-${ids.length + 1}`
    ids.push(id)
    if (text !== undefined) texts.set(id, text)
    log({
      t: 'artifact',
      id,
      kind,
      title,
      chars: text?.length ?? 0,
      ...(text !== undefined && { text }),
      ...(ref !== undefined && { ref }),
    })
    return id
  }

  return {
    ids: ids as readonly string[],
    texts: texts as ReadonlyMap<string, string>,
    save,

    /** An address keeps the note of the first step that touched it. */
    gatherLinks(sources: (string | undefined)[], note: string): void {
      for (const [match] of sources.join('\n').matchAll(URL_IN_TEXT)) {
        const url = withoutTrailingPunctuation(match)
        if (!links.has(url) && links.size < LINKS_MAX) links.set(url, note)
      }
    },

    saveLinks(): void {
      if (links.size === 0) return
      const text = [...links].map(([url, note]) => `${url} — ${note}`).join('\n')
      save({ kind: 'url', title: `Links: ${said.slice(0, 100)}`, text })
    },
  }
}

/** A closing parenthesis stays when the address opened one. */
const withoutTrailingPunctuation = (url: string) =>
  url.replace(url.includes('(') ? /[.,;:!?\]}]+$/ : /[.,;:!?)\]}]+$/, '')
