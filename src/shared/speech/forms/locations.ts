import { trimEndChars } from '../../util/trim-chars.ts'
import { MARKDOWN_LINK_RE } from '../markdown.ts'

const ADDRESS_RE =
  /\bhttps?:\/\/(?:\[::1\]|[^\s`<>"\])])+|(?<![\w./-])(?:localhost|127\.0\.0\.1)(?![\w-]|\.\w)(?::\d+)?(?:\/[^\s`<>"\])]*)?/gi
const LOCAL_HOSTS = ['localhost', '127.0.0.1', '[::1]']

/** The endings that tell "bahn.de/tickets" from the path of a file. */
const SITE_ENDING =
  'com|org|net|edu|gov|io|ai|app|dev|co|me|ly|tv|info|shop|eu|uk|de|at|ch|fr|es|it|pt|nl|be|ca|us|au'
const BARE_SITE_RE = new RegExp(
  String.raw`(?<![\w@./-])(?:www\.((?:[a-z\d-]+\.)+[a-z]{2,})(?:/[^\s\`<>"\])]*[^\s\`<>"\]).,!?;:])?|((?:[a-z\d-]+\.)+(?:${SITE_ENDING}))/(?:[^\s\`<>"\])]*[^\s\`<>"\]).,!?;:])?)`,
  'gi',
)

const PATH_START = '(?:~|/Users|/private/tmp|/tmp)/'
const QUOTED_PATH_RE = new RegExp(`\`(${PATH_START}[^\`\\n]*)\``, 'g')
const BARE_PATH_RE = new RegExp(`(?<![\\w./])${PATH_START}[^\\s\`<>"\\])—–,!?;]*`, 'g')
/** A file in a project, as in "src/cart/total.ts:42". Without a file ending, "and/or" would match. */
const PROJECT_FILE_RE =
  /(?<![\w./~@-])(?:\.{0,2}[\w@-][\w@.-]*(?<!\.)\/)+([\w-][\w.-]*\.[a-z][a-z\d]{0,7})(?::(\d+)(?::\d+)?)?(?![\w/])/gi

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
    .replace(/<(https?:\/\/[^\s<>]+)>/gi, '$1')
    .replace(ADDRESS_RE, sayAddress)
    .replace(BARE_SITE_RE, (_, site, siteOfPage) => site ?? siteOfPage)
    .replace(QUOTED_PATH_RE, (_, path) => pathLabel(path))
    .replace(BARE_PATH_RE, (path) =>
      path.endsWith('.') ? `${pathLabel(path.slice(0, -1))}.` : pathLabel(path),
    )
    .replace(PROJECT_FILE_RE, (_, file, line) => (line ? `${file}, line ${line}` : file))
}
