/** Shown at the end of a sign-in through Jarn's consent page. */
export const SIGNED_IN_HTML = `<!doctype html><meta charset="utf-8"><title>Jarn</title>
<p>You are signed in to Jarn. You can close this tab.</p>`

export const FAILED_HTML = `<!doctype html><meta charset="utf-8"><title>Jarn</title>
<p>The sign-in did not finish. Go back to Jarn and try again.</p>`

/**
 * Shown at the end of a provider sign-in. Browsers rarely let a page close itself, so it tries before and
 * after activating Jarn, and then says that it can be closed.
 */
export const CLOSE_HTML = `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>Signed in to Jarn</title>
<style>
  :root { color-scheme: light dark; }
  body { margin: 0; min-height: 100vh; display: grid; place-items: center; font: 16px/1.5 system-ui, sans-serif;
    background: light-dark(#f4f3f1, #161514); color: light-dark(#1d1b19, #f2f0ed); }
  main { padding: 40px 48px; border-radius: 20px; text-align: center;
    background: light-dark(#fff, #211f1d); box-shadow: 0 8px 30px #0002; }
  svg { width: 52px; height: 52px; }
  h1 { margin: 16px 0 4px; font-size: 20px; }
  p { margin: 0; opacity: .7; }
</style>
</head>
<body>
<main>
  <svg viewBox="0 0 52 52" aria-hidden="true"><circle cx="26" cy="26" r="26" fill="#2f9e63"/>
    <path d="m16 27 7 7 13-15" fill="none" stroke="#fff" stroke-width="4" stroke-linecap="round" stroke-linejoin="round"/></svg>
  <h1>You're signed in</h1>
  <p id="hint">Back to Jarn…</p>
</main>
<script>
  const attempt = (step) => { try { step() } catch {} }
  attempt(() => window.close())
  setTimeout(() => attempt(() => location.replace('jarn://oauth/success')), 200)
  setTimeout(() => attempt(() => window.close()), 700)
  setTimeout(() => attempt(() => {
    document.getElementById('hint').textContent = 'Jarn is ready. You can close this tab.'
  }), 1400)
</script>
</body>
</html>`
