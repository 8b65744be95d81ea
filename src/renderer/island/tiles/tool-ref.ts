import type { ToolHint } from '../../../shared/island/records.ts'
import { siteHost } from '../../../shared/util/site-host.ts'
import { looksLikeHost } from '../../shared/icons/favicon.ts'
import { TOOLS } from './tools.ts'

const MAX_LABEL = 60
/** A label that only mentions a tool in passing does not get its logo. */
const MIN_COVERAGE = 0.5
const MAX_SOURCES = 4

/** Returns the host that a label is, or that of the first web address in it. */
function hostOf(value: string): string | undefined {
  if (looksLikeHost(value)) return value.trim().toLowerCase()
  const address = /(?:https?:\/\/|www\.)[^\s)]+/i.exec(value)?.[0]
  return address && (siteHost(/^www\./i.test(address) ? `https://${address}` : address) || undefined)
}

const sizeOf = (text: string) => text.replace(/[^\p{L}\d]/gu, '').length

export function toolRefFor(written: string): ToolHint | undefined {
  const label = written.trim()
  if (!label || label.length > MAX_LABEL) return undefined
  const host = /^node(?:\.?js)?$/i.test(label) ? 'nodejs.org' : hostOf(label)
  if (host) return { kind: 'site', host }
  for (const [pattern, tool] of TOOLS) {
    const match = pattern.exec(label)?.[0]
    if (match) return sizeOf(match) / sizeOf(label) >= MIN_COVERAGE ? tool : undefined
  }
  return undefined
}

export interface HandoffSource {
  label: string
  url: string
  host: string
}

const MARKDOWN_LINK = /\[([^\]]{1,200})\]\((https?:\/\/[^\s)]+)\)/gi

/** Lists the sites that a text cites, each once: linked ones first. */
export function handoffSources(text: string): HandoffSource[] {
  const links = [...text.matchAll(MARKDOWN_LINK)].map(([, label, url]) => ({ label, url: url! }))
  const bare = text.replace(MARKDOWN_LINK, ' ').match(/https?:\/\/[^\s<>)\]]+/gi) ?? []
  const cited = [...links, ...bare.map((url) => ({ label: undefined, url: url.replace(/[.,;:]+$/, '') }))]
  const byHost = new Map<string, HandoffSource>()
  for (const { label, url } of cited) {
    const host = siteHost(url)
    if (host && !byHost.has(host)) byHost.set(host, { label: label ?? host, url, host })
  }
  return [...byHost.values()].slice(0, MAX_SOURCES)
}
