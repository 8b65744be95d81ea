/*
 * Fills the product list from the shop's shared data. Adding a product goes through
 * `changeBasket`, which saves the basket and refreshes its count; a sold-out product gets a
 * disabled button, so its listener gets no clicks.
 */
import { basket, changeBasket, money, products } from './shop.js'

for (const { id, name, price, drawing, soldOut } of products) {
  const item = document.createElement('li')
  item.innerHTML = `<svg viewBox="0 0 120 116" aria-hidden="true">${drawing}</svg>
    <h2>${name}</h2>
    <p>${money(price)}</p>
    <button aria-label="${soldOut ? `${name} is sold out` : `Add ${name} to the basket`}" ${soldOut ? 'disabled' : ''}>
      ${soldOut ? 'Sold out' : 'Add to basket'}
    </button>`
  item.querySelector('button').addEventListener('click', () => {
    // A product that isn't in the basket has no entry, so its count starts from 0.
    changeBasket(id, (basket[id] ?? 0) + 1)
    document.querySelector('.added').textContent = `${name} is in your basket.`
  })
  document.querySelector('.products').append(item)
}
