/**
 * Lets a guest pick an arrival day from a calendar and tells what the stay costs. `month` is the
 * state behind the calendar: turning it redraws all the days, and pressing a day writes its name
 * into the form and hides the calendar. Submitting only reads the form and sends nothing.
 */
const form = document.querySelector('form')
const calendar = document.querySelector('.calendar')
const price = document.querySelector('.price')
/**
 * Stays on the first of the month, since `setMonth` overflows on late days: one month on from 31
 * January would land in March.
 */
const month = new Date(new Date().getFullYear(), new Date().getMonth(), 1)
const nameOf = (date, format) => date.toLocaleDateString('en-GB', format)

function button(label, name, press) {
  const element = document.createElement('button')
  Object.assign(element, { type: 'button', className: 'plain', textContent: label, ariaLabel: name })
  element.addEventListener('click', press)
  return element
}

function turn(by) {
  month.setMonth(month.getMonth() + by)
  show()
}

function show() {
  const title = document.createElement('p')
  title.className = 'month'
  title.textContent = nameOf(month, { month: 'long', year: 'numeric' })
  // Day 0 of the following month is the last day of this one, so April gives 30.
  const days = new Date(month.getFullYear(), month.getMonth() + 1, 0).getDate()
  calendar.replaceChildren(
    button('‹', 'Previous month', () => turn(-1)),
    title,
    button('›', 'Next month', () => turn(1)),
    ...Array.from({ length: days }, (_, at) => {
      const day = new Date(month.getFullYear(), month.getMonth(), at + 1)
      const name = nameOf(day, { day: 'numeric', month: 'long', year: 'numeric' })
      return button(String(at + 1), name, () => {
        form.arrival.value = name
        calendar.hidden = true
      })
    }),
  )
}

form.arrival.addEventListener('click', () => {
  calendar.hidden = !calendar.hidden
  show()
})
form.addEventListener('submit', (event) => {
  event.preventDefault()
  const { arrival, nights, room } = form
  const name = room.selectedOptions[0].label
  // The field values are strings, which `*` turns into numbers: 3 nights in a room with the value
  // 120 cost € 360.
  price.textContent = arrival.value
    ? `${name} is free from ${arrival.value}. ${nights.value} nights cost € ${nights.value * room.value}.`
    : 'Please choose the day of your arrival.'
})
