/*
 * Lists kept records, filtered by kind and name from the query string, as a page or as JSON. The
 * page keeps both filters together: each link for a kind carries the current name, and the search
 * form carries the current kind in a hidden field.
 */
import { json, open } from '../../../../service/http/endpoint.ts'
import { html, page } from '../../../../service/http/page.ts'
import type { RecordKind } from '../../../../service/records/records.ts'

/**
 * Typed by `RecordKind`, so a new kind without a label here fails the type check. The order of the
 * keys is the order of the links.
 */
const KINDS: Record<'' | RecordKind, string> = {
  '': 'Everything',
  event: 'Analytics',
  'backend event': 'Backend events',
  log: 'Log lines',
  error: 'Errors',
  report: 'Problem reports',
  'service request': 'Requests for services',
}

/** What the application reported, newest first; as JSON under "/control/records". */
export const GET = open(({ url }, { records }) => {
  // A missing kind becomes the key of "Everything", so a bare visit marks that link as current. An
  // unlisted kind is not refused: it goes on to `find` and marks no link.
  const kind = url.searchParams.get('kind') ?? ''
  const name = url.searchParams.get('name') ?? ''
  const found = records.find({ kind, name })
  if (url.pathname.startsWith('/control/')) return json(found)
  return page(
    'What Jarn reported',
    html`<h1>What Jarn reported</h1>
    <nav>${Object.entries(KINDS).map(
      ([each, label]) =>
        html`<a href="?${new URLSearchParams({ kind: each, name })}" ${each === kind ? html`aria-current="page"` : ''}>${label}</a>`,
    )}</nav>
    <form class="search">
      <input type="hidden" name="kind" value="${kind}">
      <input type="search" name="name" value="${name}" placeholder="Name" aria-label="Name">
      <button>Search</button>
    </form>
    <div class="card">${
      found.length > 0
        ? html`<ul>${found.map(
            (record) =>
              html`<li><details><summary>${record.name} <small>${record.kind}, ${new Date(record.at).toLocaleString('en')}${record.person && `, ${record.person}`}</small></summary><pre>${JSON.stringify(record.body, null, 2)}</pre></details></li>`,
          )}</ul>`
        : html`<p>Nothing here yet.</p>`
    }</div>`,
    { wide: true },
  )
})
