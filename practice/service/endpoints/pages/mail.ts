/*
 * Shows the kept mail as a page or as JSON. Both forms come from the same `listMail` query, so
 * they agree on rows and order, and the links in the page can be followed straight from the list.
 */
import { json, open } from '../../../../service/http/endpoint.ts'
import { html, page } from '../../../../service/http/page.ts'
import { listMail } from '../../mailbox.ts'

/** Every mail that the service would send, newest first; as JSON under "/control/mail". */
export const GET = open(({ url }, { sql }) => {
  const mail = listMail(sql)
  if (url.pathname.startsWith('/control/')) return json(mail)
  return page(
    'Mail',
    html`<h1>Mail</h1>
    <div class="card">${
      mail.length > 0
        ? html`<ul>${mail.map(
            ({ at, recipient, subject, link }) =>
              html`<li><a href="${link}">${subject}</a><br><small>to ${recipient}, ${new Date(at).toLocaleString('en')}</small></li>`,
          )}</ul>`
        : html`<p>No mail yet.</p>`
    }</div>`,
    { wide: true },
  )
})
