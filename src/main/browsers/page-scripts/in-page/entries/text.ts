const MAX_CHARS = 200_000

/** What the page shows, with its present title and address. */
export default function text(): { title: string; url: string; text: string } {
  return {
    title: document.title,
    url: location.href,
    // biome-ignore lint/performance/useDomNodeTextContent: hidden text is not shown.
    text: (document.body?.innerText ?? '').slice(0, MAX_CHARS),
  }
}
