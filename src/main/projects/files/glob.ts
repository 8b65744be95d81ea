import { RE2JS } from 're2js'

export type PathTest = (path: string) => boolean

function alternative(text: string): string {
  return text.split('*').map(RE2JS.quote).join('[^/]*')
}

function globSource(glob: string): string {
  let source = ''
  for (let at = 0; at < glob.length; ) {
    const rest = glob.slice(at)
    const [token = '', choices] = /^(?:\*\*\/|\*\*|\*|\?|\{([^}]*)\})/.exec(rest) ?? []
    if (token === '**/') source += '(?:.*/)?'
    else if (token === '**') source += '.*'
    else if (token === '*') source += '[^/]*'
    else if (token === '?') source += '[^/]'
    else if (choices !== undefined) source += `(?:${choices.split(',').map(alternative).join('|')})`
    else {
      const [char = ''] = rest
      source += RE2JS.quote(char)
      at += char.length
    }
    at += token.length
  }
  return source
}

/** Compiled for linear time, since a model chooses the glob. Letter case does not count. */
function compile(glob: string, isWhole: boolean): PathTest {
  const pattern = RE2JS.compile(
    `^${isWhole ? '' : '(?:.*/)?'}${globSource(glob)}$`,
    RE2JS.CASE_INSENSITIVE | RE2JS.DOTALL,
  )
  return (path) => pattern.test(path)
}

/** Tests relative paths with "/". A glob without a slash matches the end of a path. */
export const globMatcher = (glob: string): PathTest => compile(glob, glob.includes('/'))

/** The same, as ripgrep reads globs: "/a.ts" is the file at the top, and a glob with a slash begins there. */
export const searchGlobMatcher = (glob: string): PathTest =>
  compile(glob.replace(/^\/+/, ''), glob.includes('/') && !glob.startsWith('**/'))
