/**
 * Filters the start page's places by the words in the address's `q`. A place stays if its text
 * contains them all, in any order and even inside longer words; without a query the page is left
 * alone.
 */
const query = new URLSearchParams(location.search).get('q')?.trim()
if (query) {
  const words = query.toLowerCase().split(/\s+/)
  const places = [...document.querySelectorAll('li')]
  for (const place of places) {
    const text = place.textContent.toLowerCase()
    place.hidden = !words.every((word) => text.includes(word))
  }
  document.querySelector('input').value = query
  document.querySelector('h1').textContent = `Results for “${query}”`
  document.querySelector('.none').hidden = places.some((place) => !place.hidden)
}
