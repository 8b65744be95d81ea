import type { IncomingMessage, ServerResponse } from 'node:http'

/** The practice tracker plays the service of this name, and these are its help pages. */
const DOCS_HOST = 'linear.app'

/** Many real sites refuse a program that has only its library's name. */
const NAMELESS = /^(?:undici|node)?$/

const page = (title: string, content: string) => `<!doctype html><html><head><title>${title}</title></head>
<body><header>Tracker <a href="/docs/mcp">Docs</a> <a href="/pricing">Pricing</a></header>
<nav><ul><li><a href="/docs/mcp">Connect an assistant</a></li><li><a href="/docs/archive-issues">Archive issues</a></li>
<li><a href="/docs/keyboard-shortcuts">Keyboard shortcuts</a></li></ul></nav>
<main><h1>${title}</h1>${content}</main><footer>Was this helpful?</footer></body></html>`

const PAGES: Record<string, string> = {
  '/docs/mcp': page(
    'Connect an assistant',
    '<p>An assistant can read and change the issues of your workspace once you have connected it.</p>',
  ),
  '/docs/archive-issues': page(
    'Archive issues',
    `<p>Archived issues leave the board, but you can still find them by a search.</p>
     <h2>Archive an issue</h2><p>You can bring an archived issue back at any time.</p>
     <ol><li>Open the issue.</li><li>Choose <strong>More</strong> &gt; <strong>Archive issue</strong>.</li>
     <li>Click <strong>Archive</strong> in the dialog.</li></ol>`,
  ),
  '/docs/keyboard-shortcuts': page(
    'Keyboard shortcuts',
    `<table><tr><th>Action</th><th>Windows</th><th>Mac</th></tr>
     <tr><td>Open the command menu</td><td><kbd>Ctrl</kbd> <kbd>K</kbd></td><td><kbd>⌘</kbd> <kbd>K</kbd></td></tr>
     <tr><td>Create an issue</td><td><kbd>C</kbd></td><td><kbd>C</kbd></td></tr></table>`,
  ),
}

/** The documentation site of the practice tracker. A post to "/control" with "down" makes every page fail. */
export function createDocsHost() {
  let isDown = false
  return {
    names: [DOCS_HOST],
    /** Returns false when the request is for another host. */
    serve({ headers, method, url = '/' }: IncomingMessage, response: ServerResponse): boolean {
      if (headers.host !== DOCS_HOST) return false
      const { pathname, search } = new URL(url, `https://${DOCS_HOST}`)
      if (method === 'POST' && pathname === '/control') {
        isDown = search === '?down'
        response.writeHead(204).end()
        return true
      }
      const html = PAGES[pathname]
      if (NAMELESS.test(headers['user-agent'] ?? '')) response.writeHead(403).end()
      else if (isDown || !html) response.writeHead(isDown ? 503 : 404).end()
      else response.writeHead(200, { 'content-type': 'text/html; charset=utf-8' }).end(html)
      return true
    },
  }
}
