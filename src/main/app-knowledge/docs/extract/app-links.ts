import type { AtlasSideEffect } from '../../../../shared/atlas/document.ts'
import type { DocSection } from '../../../../shared/page-text/sections.ts'
import { CAPS } from './caps.ts'
import { sentenceAround } from './prose.ts'

interface DeeplinkMention {
  url: string
  scheme: string
  section: string
  context: string
}

interface UrlParam {
  name: string
  in: 'query' | 'path'
}

const LINK =
  /\b([a-z][a-z\d+.-]{1,30}):\/\/(?:\{[^}\n]{1,40}\}|<[\w .-]{1,30}>|[^\s`'"<>()\]|{}])*(?:\{[^}\n]{1,40}\}|<[\w .-]{1,30}>|[^\s`'"<>()\]|{}.,;:!?*])/gi
/** Schemes that are not those of an application's own links. */
const SKIP_SCHEMES: ReadonlySet<string> = new Set(
  `http https ws wss ftp ftps sftp ssh git git+ssh git+https svn file smb afp nfs ldap ldaps data blob javascript
  about view-source chrome-extension moz-extension postgres postgresql mysql mongodb mongodb+srv redis rediss amqp
  jdbc s3 gs docker npm unix tcp udp`.split(/\s+/),
)

/** Finds links such as "things:///add?title=…". Only the given schemes count, unless `anyScheme` is set. */
export function extractDeeplinks(
  sections: readonly DocSection[],
  { schemes = [], anyScheme = false }: { schemes?: readonly string[]; anyScheme?: boolean } = {},
): DeeplinkMention[] {
  const found = new Map<string, DeeplinkMention>()
  for (const { heading, body } of sections) {
    for (const { 0: written, 1: name = '', index } of body.matchAll(LINK)) {
      const scheme = name.toLowerCase()
      if (SKIP_SCHEMES.has(scheme) || !(anyScheme || schemes.includes(scheme))) continue
      const url = written.replaceAll('\\_', '_')
      if (url.length > CAPS.invoke || found.has(url)) continue
      found.set(url, { url, scheme, section: heading, context: sentenceAround(body, index) })
    }
  }
  return [...found.values()]
}

const PATH_PARAMS = /\{([a-z_][\w-]*)\}|<([a-z_][\w-]*)>|(?<=\/):([a-z_][\w-]*)|\[([a-z_][\w-]*)\]/gi

/** The parameters of a link: those of its query first, then the placeholders of its path. */
export function urlParams(url: string): UrlParam[] {
  const [path = '', query = ''] = url.split('?')
  const names = new Map<string, UrlParam>()
  const add = (name: string, place: UrlParam['in']) => {
    if (!names.has(name)) names.set(name, { name, in: place })
  }
  for (const item of query.split('&')) {
    const [key = ''] = item.split('=')
    if (/^[a-z_][\w.-]*$/i.test(key)) add(key, 'query')
  }
  for (const [, ...groups] of path.matchAll(PATH_PARAMS)) add(groups.find(Boolean)!, 'path')
  return [...names.values()]
}

/** What the app does with the link, judged by its parameters and by the sentence around it. */
export function deeplinkSideEffect(url: string, context: string): AtlasSideEffect {
  const names = urlParams(url).map(({ name }) => name.toLowerCase())
  const holds = (pattern: RegExp) => names.some((name) => name === 'q' || pattern.test(name))
  if (/\b(?:send|submit|join|install|purchase|delete)\b/i.test(`${url} ${context}`))
    if (!holds(/prompt|text|message|draft/)) return 'commits'
  return holds(/prompt|query|text|message|draft|body|title|content/) ? 'prefill' : 'none'
}
