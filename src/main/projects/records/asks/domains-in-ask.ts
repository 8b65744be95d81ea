import { escapeRegExp } from '../../../../shared/util/phrase-pattern.ts'
import { normDomain } from '../domains.ts'

/** Each ends what may stand before or after a domain, so that no part of a longer word is taken for one. */
const DOMAIN_LEAD = String.raw`(?<![\w.@-])(?:https?:\/\/)?`
const DOMAIN_TAIL = String.raw`(?::\d+)?(\/[^\s"'<>)\]]*)?(?![\w@-])`
const ASK_DOMAIN_RE = new RegExp(`${DOMAIN_LEAD}((?:[a-z\\d][a-z\\d-]*\\.)+[a-z]{2,24})${DOMAIN_TAIL}`, 'gi')

/** Files whose ending is also a top-level domain. */
const FILE_STEMS_BY_TLD: Record<string, RegExp> = {
  md: /^(?:readme|changelog|contributing|license|notes?|todo|plan|claude|agents|index|skill|security)$/,
  py: /^(?:main|app|manage|setup|test\w*|conftest|models?|views?|utils?|server|config|settings|run|__init__)$/,
  rs: /^(?:main|lib|mod|build|error|config|utils?|server|app)$/,
  sh: /^(?:run|build|install|deploy|setup|start|test|release|entrypoint|bootstrap)$/,
  ps: /^(?:figure|plot|print)$/,
  pl: /^(?:main|run|test)$/,
  cc: /^(?:main|test|utils?|server)$/,
  zip: /./,
  mov: /./,
  so: /^lib/,
}

export interface DomainInAsk {
  domain: string
  path?: string
  /** Where it stands in the ask. */
  index: number
}

/** A name such as "main.py", a version such as "1.2.0.dev", or a sentence that follows "shop.It" without a space. */
function isNoSite(written: string): boolean {
  const labels = written.split('.')
  const last = labels.at(-1)!
  const isFile = labels.length === 2 && FILE_STEMS_BY_TLD[last.toLowerCase()]?.test(labels[0]!.toLowerCase())
  const isVersion = /^v?\d+$/i.test(labels[0]!) && labels.slice(1, -1).every((label) => /^\d+$/.test(label))
  const isSentence = /^[A-Z][a-z]+$/.test(last) && !/^[A-Z]/.test(labels.at(-2)!)
  return isFile || (isVersion && labels.length > 2) || isSentence
}

/** The sites that an ask mentions, in their order. `known` domains are found with any subdomain. */
export function domainMatchesInAsk(ask: string, known: readonly string[] = []): DomainInAsk[] {
  const matches = [...ask.matchAll(ASK_DOMAIN_RE)].filter(([, written]) => !isNoSite(written!))
  const names = [...new Set(known.map(normDomain).filter(Boolean))].sort((a, b) => b.length - a.length)
  if (names.length > 0) {
    const anyKnown = names.map((name) => escapeRegExp(name)).join('|')
    const pattern = `${DOMAIN_LEAD}((?:[a-z\\d][a-z\\d-]*\\.)*(?:${anyKnown}))${DOMAIN_TAIL}`
    matches.push(...ask.matchAll(new RegExp(pattern, 'gi')))
  }
  const found = new Map<string, DomainInAsk>()
  for (const { 1: written = '', 2: path, index } of matches) {
    const domain = normDomain(written)
    const earlier = found.get(domain)
    if (!domain) continue
    const firstPath = earlier?.path ?? path
    found.set(domain, {
      domain,
      ...(firstPath && { path: firstPath }),
      index: Math.min(index, earlier?.index ?? index),
    })
  }
  return [...found.values()].sort((a, b) => a.index - b.index)
}
