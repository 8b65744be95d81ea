/** How long "Check the timetable" keeps the page from answering. */
const HANG_MS = 8000

const form = document.querySelector('form')
const status = document.querySelector('[role=status]')
let checks = 0

form.addEventListener('submit', (event) => {
  event.preventDefault()
  status.textContent = `Paid: the ${form.crossing.selectedOptions[0].label.toLowerCase()} crossing.`
})

// Declining the question cancels the reset, so the fields and the status stay as they were.
form.addEventListener('reset', (event) => {
  if (confirm('Clear this booking?')) status.textContent = 'Cleared.'
  else event.preventDefault()
})

document.querySelector('.timetable').addEventListener('click', () => {
  // The empty loop holds the main thread until this moment, so no click, key or repaint gets
  // through; a timer would leave the page responsive.
  const until = Date.now() + HANG_MS
  while (Date.now() < until);
  status.textContent = `Timetable checks: ${++checks}`
})
