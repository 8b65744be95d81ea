/**
 * Shows a single offer, search results or the whole list on one page, as the query string asks:
 * `offer` wins over `q`, and without either the full list appears. Links lead back here with new
 * parameters, so the address holds all the state. Only a search waits before its results are
 * shown.
 */
const PER_PAGE = 5
/** Search results arrive late, as on a slow server. */
const DELAY_MS = 1500

const offers = [
  ['Enamel mug, white', 11],
  ['Enamel mug, blue', 12],
  ['Stoneware mug', 9],
  ['Mug tree of ash wood', 27],
  ['Tall mug with a lid', 16],
  ['Soup mug', 13],
  ['Mug for left-handed people', 15],
  ['Travel mug', 24],
  ['Reading lamp, brass', 74],
  ['Storm lamp', 39],
  ['Wool blanket, grey', 89],
  ['Watering can, 5 litres', 28],
].map(([name, price], at) => ({ name, price, id: at + 1 }))

const asked = new URLSearchParams(location.search)
/**
 * The separator swallows an "s" at the end of a word, so "Mugs lamps" becomes "mug" and "lamp" and
 * finds singular names. The filter drops the empty strings that splitting leaves at the ends.
 */
const words = (asked.get('q') ?? '')
  .toLowerCase()
  .split(/s?(?:\s+|$)/)
  .filter(Boolean)
/**
 * A missing, zero or non-numeric page counts as 1.
 */
const page = Number(asked.get('page')) || 1
/**
 * Without the parameter this looks for `Number(null)`, which is 0; ids start at 1, so nothing is
 * found.
 */
const offer = offers.find(({ id }) => id === Number(asked.get('offer')))
const count = document.querySelector('.count')
const title = document.querySelector('h1')

function link(text, values) {
  const element = document.createElement('a')
  element.href = `/?${new URLSearchParams(values)}`
  element.textContent = text
  return element
}

function showOffers() {
  const query = asked.get('q') ?? ''
  // Without words, `every` holds for each offer, so the whole list passes.
  const found = offers.filter(({ name }) => words.every((word) => name.toLowerCase().includes(word)))
  // At least 1, so that an empty result reads "page 1 of 1".
  const last = Math.max(1, Math.ceil(found.length / PER_PAGE))
  count.textContent = `${found.length} offers, page ${page} of ${last}`
  // The search "mugs" finds 8 offers on 2 pages; page 2 takes indexes 5 to 9 and so shows the
  // remaining 3.
  for (const { name, price, id } of found.slice((page - 1) * PER_PAGE, page * PER_PAGE)) {
    const item = document.createElement('li')
    const anchor = link(name, { offer: id })
    anchor.target = '_blank'
    item.append(anchor, `€ ${price}`)
    document.querySelector('.offers').append(item)
  }
  const pages = document.querySelector('.pages')
  if (page > 1) pages.append(link('Previous page', { q: query, page: page - 1 }))
  if (page < last) pages.append(link('Next page', { q: query, page: page + 1 }))
}

if (offer) {
  document.title = `${offer.name} at Quayside Market`
  title.textContent = offer.name
  count.textContent = `€ ${offer.price}, and € 4 for the post. On the quay until Saturday.`
} else if (words.length > 0) {
  document.title = `${asked.get('q')}: Quayside Market`
  document.querySelector('input').value = asked.get('q')
  title.textContent = `Offers for “${asked.get('q')}”`
  count.textContent = 'Searching…'
  setTimeout(showOffers, DELAY_MS)
} else showOffers()
