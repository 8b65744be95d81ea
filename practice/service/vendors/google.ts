/*
 * Plays Google on three hosts: one for consent, discovery and the sign-in to Google itself, one
 * for documents and one for a spreadsheet. The documents and the sheet are made anew by each call
 * of playGoogle and returned beside the hosts. The handlers read these same objects, so a change
 * made by a request shows up there, and a change made there shows up in the next answer. Requests
 * can add and alter documents, while the sheet is only read.
 */
import { html, page } from '../../../service/http/page.ts'
import { answerSignIn } from './grants.ts'
import { type PlayedVendor, refused } from './vendor.ts'

const ISSUER = 'https://accounts.google.com'
const SIGN_IN_PATH = '/v3/signin/identifier'

export interface PracticeDoc {
  id: string
  title: string
  text: string
}

const SHEET_ID = 'sheet-budget-2026-harbour'

/** Where the user signs in to Google itself. An automated browser is refused. */
function answerAccount(request: Request): Response {
  // Any posted form signs the user in. The 303 makes the browser fetch the page again with GET,
  // now with the cookie, so it shows the signed-in text.
  if (request.method === 'POST') {
    const headers = { location: SIGN_IN_PATH, 'set-cookie': 'SID=ann; Secure; HttpOnly; Max-Age=86400' }
    return new Response(null, { status: 303, headers })
  }
  const { headers, body } = page(
    'Google account',
    request.headers.get('cookie')?.includes('SID=ann')
      ? html`<p class="card">You are signed in as ann@example.com.</p>`
      : html`<form class="card" method="post">
          <input type="email" name="email" aria-label="Email" />
          <button class="main">Next</button>
        </form>
        <script>
          if (navigator.webdriver) document.forms[0].textContent = 'This browser or app may not be secure.'
        </script>`,
  )
  return new Response(body as string, { headers })
}

/** Google's sign-in page, with its Docs and Sheets interfaces over a few files. */
export function playGoogle() {
  const documents: PracticeDoc[] = [
    {
      id: 'doc-offsite-plan-2026',
      title: 'Offsite plan',
      text: 'Offsite plan\nWe meet at the Dune House on 14 May.\nBring boots and a raincoat.\n',
    },
  ]
  const sheet = {
    title: 'Harbour budget',
    tabs: [
      {
        id: 0,
        title: 'Costs',
        rows: [
          ['Item', 'Month', 'Euros'],
          ['Ropes', 'May', '420'],
          ['Paint', 'June', '185'],
        ],
      },
      { id: 77, title: "Ann's list", rows: [['Buoy lights', '12']] },
    ],
  }
  const notFound = () => refused(404, { code: 404, status: 'NOT_FOUND' })

  async function answerDocs(request: Request, url: URL): Promise<Response> {
    // For /v1/documents/doc-offsite-plan-2026:batchUpdate the id ends before the colon and update
    // is ':batchUpdate'. For /v1/documents alone both are undefined.
    const [, id, update] = /^\/v1\/documents(?:\/([\w-]+)(:batchUpdate)?)?$/.exec(url.pathname) ?? []
    if (request.method === 'POST' && !id) {
      const { title } = (await request.json()) as { title: string }
      // The number is the count of documents so far, so the first one made here ends in 000001.
      // Ids stay distinct as long as no document is removed. The text starts as a single line
      // break, an empty paragraph.
      const made = { id: `doc-made-here-${String(documents.length).padStart(6, '0')}`, title, text: '\n' }
      documents.push(made)
      return Response.json({ documentId: made.id, title })
    }
    const found = documents.find((each) => each.id === id)
    if (!found) return notFound()
    if (update) {
      const { requests } = (await request.json()) as { requests: { insertText: { text: string } }[] }
      // The texts are joined in the order of the requests and put before what is there; no
      // position is read from them.
      found.text = requests.map(({ insertText }) => insertText.text).join('') + found.text
      return Response.json({ documentId: id, replies: [{}] })
    }
    // The lookbehind splits after each line break without consuming it, so 'a\nb\n' gives the
    // paragraphs 'a\n' and 'b\n'.
    const content = found.text.split(/(?<=\n)/).map((line) => ({
      paragraph: { elements: [{ textRun: { content: line } }] },
    }))
    const tab = { tabProperties: { tabId: 't.0', title: 'Tab 1' }, documentTab: { body: { content } } }
    return Response.json({ documentId: id, title: found.title, tabs: [tab] })
  }

  function answerSheets(_request: Request, url: URL): Response {
    // The range is whatever follows /values/, still percent-encoded. Without it the request asks
    // for the title and the list of tabs.
    const [, id, range] = /^\/v4\/spreadsheets\/([\w-]+)(?:\/values\/(.+))?$/.exec(url.pathname) ?? []
    if (id !== SHEET_ID) return notFound()
    if (!range) {
      const sheets = sheet.tabs.map((tab) => ({ properties: { sheetId: tab.id, title: tab.title } }))
      return Response.json({ properties: { title: sheet.title }, sheets })
    }
    const asked = decodeURIComponent(range)
    // A tab is named in single quotes with inner quotes doubled, so "Ann's list" is found only as
    // 'Ann''s list'! and an unquoted name is refused.
    const tab = sheet.tabs.find(({ title }) => asked.startsWith(`'${title.replaceAll("'", "''")}'!`))
    if (!tab) return refused(400, { code: 400, status: 'INVALID_ARGUMENT' })
    // The digits at the end of the range give the last row, counted from the top of the tab:
    // 'Costs'!A1:C2 returns the heading and the ropes. A range without them, such as 'Costs'!A:C,
    // returns all the rows.
    const last = Number(/\d+$/.exec(asked)?.[0] ?? tab.rows.length)
    return Response.json({ range: asked, majorDimension: 'ROWS', values: tab.rows.slice(0, last) })
  }

  return {
    contents: { documents, sheet },
    documents,
    sheet,
    hosts: {
      'accounts.google.com': (request, { pathname }) =>
        pathname === '/o/oauth2/v2/auth'
          ? answerSignIn(request, {
              vendor: 'Google',
              // Both parameters are needed for a refresh token. 'kept' means that a later refresh
              // returns an access token only, and the first refresh token goes on being used.
              refreshes: (query) =>
                query.get('access_type') === 'offline' && query.get('prompt') === 'consent'
                  ? 'kept'
                  : undefined,
            })
          : pathname === '/.well-known/openid-configuration'
            ? Response.json({
                issuer: ISSUER,
                authorization_endpoint: `${ISSUER}/o/oauth2/v2/auth`,
                token_endpoint: 'https://oauth2.googleapis.com/token',
                code_challenge_methods_supported: ['plain', 'S256'],
              })
            : pathname === SIGN_IN_PATH
              ? answerAccount(request)
              : notFound(),
      'docs.googleapis.com': answerDocs,
      'sheets.googleapis.com': answerSheets,
    } satisfies PlayedVendor['hosts'],
  }
}
