/**
 * Holds the products and the basket that the shop's pages share. The basket is fetched while the
 * module loads, so code that imports it runs only once the saved contents are there. Changes
 * should go through `changeBasket`, which alters the shared object, sends it to the server and
 * updates the count in the page.
 */
const line = 'fill="none" stroke="#4a3a33" stroke-width="2.5" stroke-linecap="round"'

/**
 * The `id` is also the key in `basket`, so it must stay unique and stable. A product without
 * `soldOut` can be bought.
 */
export const products = [
  {
    id: 'mug',
    name: 'Enamel mug',
    price: 14,
    drawing: `<path d="M38 36h40v40a8 8 0 0 1-8 8H46a8 8 0 0 1-8-8z" fill="#e8efe9" /><path d="M78 46h6a9 9 0 0 1 0 20h-6" ${line} /><path d="M38 36h40" ${line} />`,
  },
  {
    id: 'lamp',
    name: 'Reading lamp',
    price: 68,
    drawing: `<path d="M58 84V52" ${line} /><path d="M42 84h32" ${line} /><path d="M44 34h28l10 20H34z" fill="#e6b54f" />`,
  },
  {
    id: 'blanket',
    name: 'Wool blanket',
    price: 95,
    drawing:
      '<rect x="30" y="42" width="60" height="42" rx="6" fill="#b8654f" /><path d="M30 54h60M30 66h60" stroke="#f0d9c4" stroke-width="5" />',
  },
  {
    id: 'notebooks',
    name: 'Notebooks, set of three',
    price: 12,
    drawing:
      '<rect x="50" y="32" width="36" height="50" rx="3" fill="#c9a35b" /><rect x="42" y="35" width="36" height="50" rx="3" fill="#7d9a82" /><rect x="34" y="38" width="36" height="50" rx="3" fill="#4f6d8a" />',
  },
  {
    id: 'tray',
    name: 'Walnut tray',
    price: 42,
    soldOut: true,
    drawing: `<ellipse cx="60" cy="62" rx="36" ry="18" fill="#7b5238" /><ellipse cx="60" cy="59" rx="28" ry="12" fill="#94684a" />`,
  },
  {
    id: 'can',
    name: 'Watering can',
    price: 31,
    drawing: `<path d="M44 46h34v36H44z" fill="#6f94a5" /><path d="M44 64 28 48M24 52l9-8" ${line} /><path d="M78 50c16 0 16 24 0 24" ${line} />`,
  },
]

export const money = (amount) => `€ ${amount}`

/** How many of each product, by its id. */
export const basket = await (await fetch('/basket.json')).json()

/**
 * Sets the count and doesn't add to it, so callers pass the new total: one more mug on top of 2 is
 * a call with 3. Zero removes the entry, which keeps the basket free of products with no count.
 */
export function changeBasket(id, count) {
  if (count > 0) basket[id] = count
  else delete basket[id]
  // The whole basket is sent, not just the change. `keepalive` lets the request finish even if the
  // visitor leaves the page right away.
  void fetch('/basket.json', { method: 'PUT', body: JSON.stringify(basket), keepalive: true })
  showCount()
}

export function showCount() {
  // Counts pieces, not kinds: two mugs and a lamp give 3.
  const count = Object.values(basket).reduce((sum, number) => sum + number, 0)
  document.querySelector('.basket').textContent = count ? `Basket (${count})` : 'Basket'
}

showCount()
