/*
 * Shows the basket as an editable table and takes the order. Each edit goes through
 * `changeBasket`, which updates the shared `basket`, and must be followed by `show`, which
 * rebuilds the rows, the total and the empty notice from it.
 */
import { basket, changeBasket, money, products } from './shop.js'

const form = document.querySelector('form')
const rows = document.querySelector('tbody')

function show() {
  const chosen = products.filter(({ id }) => basket[id])
  form.hidden = chosen.length === 0
  document.querySelector('.empty').hidden = chosen.length > 0
  rows.replaceChildren(...chosen.map(row))
  const total = chosen.reduce((sum, { id, price }) => sum + price * basket[id], 0)
  document.querySelector('.total').textContent = money(total)
}

function row({ id, name, price }) {
  const element = document.createElement('tr')
  element.innerHTML = `<td>${name}</td><td>${money(price)}</td>
    <td><input type="number" min="1" max="99" value="${basket[id]}" aria-label="Number of ${name}" /></td>
    <td>${money(price * basket[id])}</td>
    <td><button type="button" class="plain" aria-label="Remove ${name}">Remove</button></td>`
  element.querySelector('input').addEventListener('change', (event) => {
    // An emptied field gives NaN, which becomes 1, as 0 does; 2.7 is cut to 2. Removing a product
    // is left to its button.
    changeBasket(id, Math.trunc(event.target.valueAsNumber) || 1)
    show()
  })
  element.querySelector('button').addEventListener('click', () => {
    changeBasket(id, 0)
    show()
  })
  return element
}

form.addEventListener('submit', (event) => {
  event.preventDefault()
  const name = new FormData(form).get('name')
  // `Object.keys` returns a separate list, so entries can be deleted while it is walked.
  for (const id of Object.keys(basket)) changeBasket(id, 0)
  show()
  // `show` has just revealed this notice because the basket is empty; the thanks take its place.
  document.querySelector('.empty').hidden = true
  document.querySelector('.ordered').textContent = `Thank you, ${name}. Your order is on its way.`
})

show()
