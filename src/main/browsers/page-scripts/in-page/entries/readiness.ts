/** The signature changes while the page is still adding elements or text. */
export default function readiness(): { ready: boolean; signature: string } {
  const { readyState, body } = document
  const size = [document.getElementsByTagName('*').length, body?.textContent?.length, body?.scrollHeight]
  return { ready: readyState === 'complete', signature: [location.href, ...size].join(' ') }
}
