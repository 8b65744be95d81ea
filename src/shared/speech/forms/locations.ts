import { trimEndChars } from '../../util/trim-chars.ts'
import { MARKDOWN_LINK_RE } from '../markdown.ts'

const ADDRESS_RE =
  /\bhttps?:\/\/(?:\[::1\]|[^\s`<>"\])])+|(?<![\w./-])(?:localhost|127\.0\.0\.1)(?![\w-]|\.\w)(?::\d+)?(?:\/[^\s`<>"\])]*)?/gi
const LOCAL_HOSTS = ['localhost', '127.0.0.1', '[::1]']

const PATH_START = '(?:~|/Users|/private/tmp|/tmp)/'
const QUOTED_PATH_RE = new RegExp(`\`(${PATH_START}[^\`\\n]*)\``, 'g')
const BARE_PATH_RE = new RegExp(`(?<![\\w./])${PATH_START}[^\\s\`<>"\\])—–,!?;]*`, 'g')

function sayAddress(written: string): string {
  const address = trimEndChars(written, '.,!?;:')
  const host = URL.parse(/^https?:/i.test(address) ? address : `http://${address}`)?.hostname
  if (!host) return written
  return (
    (LOCAL_HOSTS.includes(host) ? 'localhost' : host.replace(/^www\./, '')) + written.slice(address.length)
  )
}

function pathLabel(path: string): string {
  if (/^(?:\/private)?\/tmp\//.test(path)) return 'the test folder'
  const last = path.replace(/^~/, '').replace(/\/$/, '').split('/').at(-1) || 'project'
  return /\.[a-z\d]{1,8}$/i.test(last) ? last : `the ${last} folder`
}

/** Says a link by its label, an address by its host and a path by its last part. */
export function spokenLocations(text: string): string {
  return text
    .replace(MARKDOWN_LINK_RE, (link, _, label, target) => (/^https?:\/\//i.test(target) ? label : link))
    .replace(ADDRESS_RE, sayAddress)
    .replace(QUOTED_PATH_RE, (_, path) => pathLabel(path))
    .replace(BARE_PATH_RE, (path) =>
      path.endsWith('.') ? `${pathLabel(path.slice(0, -1))}.` : pathLabel(path),
    )
}
