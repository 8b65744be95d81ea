/** How a sign-in ended, as far as the browser's redirect shows it. */
export type Outcome = 'received' | 'cancelled' | 'refused' | 'ended' | 'expired'

export function outcomeOf(query: URLSearchParams | undefined): Outcome {
  // A waiter that was removed before any redirect reached it has no query.
  if (!query) return 'ended'
  const error = query.get('error')
  // Only null means that there is no error, so an empty `error=` counts as refused. The error is
  // looked at before the code, and `error=server_error&code=x` is refused too.
  if (error !== null) return error === 'access_denied' ? 'cancelled' : 'refused'
  // An empty code is as useless as a missing one.
  return query.get('code') ? 'received' : 'refused'
}

const TEXTS: Record<Outcome, [title: string, text: string]> = {
  received: ['Back to Jarn', 'Jarn is finishing the connection. You can close this tab.'],
  cancelled: ['Sign-in cancelled', 'Nothing was connected. You can close this tab.'],
  refused: ['The service refused the sign-in', 'Nothing was connected. Try again from Jarn.'],
  ended: ['This sign-in has ended', 'Jarn stopped waiting for it. Start again from Jarn.'],
  expired: ['This sign-in has expired', 'Start again from Jarn.'],
}

/** What the browser shows after the redirect. */
export function outcomePage(outcome: Outcome): string {
  const [title, text] = TEXTS[outcome]
  // Title and text go into the page unescaped. That holds as long as they come from the fixed
  // `TEXTS` and nothing from the redirect's query is put in here.
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${title}</title>
<style>
  :root { color-scheme: light dark; }
  body { margin: 0; min-height: 100vh; display: grid; place-items: center; font: 16px/1.5 system-ui, sans-serif;
    background: light-dark(#f4f3f1, #161514); color: light-dark(#1d1b19, #f2f0ed); }
  main { padding: 40px 48px; border-radius: 20px; text-align: center;
    background: light-dark(#fff, #211f1d); box-shadow: 0 8px 30px #0002; }
  h1 { margin: 0 0 4px; font-size: 20px; }
  p { margin: 0; opacity: .7; }
</style>
</head>
<body>
<main><h1>${title}</h1><p>${text}</p></main>
</body>
</html>`
}
