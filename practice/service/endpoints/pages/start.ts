/*
 * Shows a fixed front page that links to the records, the mail and the web site page. It uses
 * neither the call nor the service's state.
 */
import { open } from '../../../../service/http/endpoint.ts'
import { html, page } from '../../../../service/http/page.ts'

export const GET = open(() =>
  page(
    'Practice service',
    html`<div class="card">
      <h1>Practice service</h1>
      <p>It stands in for everything that Jarn reaches over the network.</p>
      <a class="button" href="/records">What Jarn reported</a>
      <a class="button" href="/mail">Mail</a>
      <a class="button" href="/site">Jarn's web site</a>
    </div>`,
  ),
)
