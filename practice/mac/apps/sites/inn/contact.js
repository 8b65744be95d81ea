/**
 * Swaps the contact form for a thank-you line made from its name and email fields; nothing is
 * sent.
 */
const form = document.querySelector('form')
form.addEventListener('submit', (event) => {
  event.preventDefault()
  const { name, email } = Object.fromEntries(new FormData(form))
  form.hidden = true
  document.querySelector('.sent').textContent = `Thank you, ${name}. We will write to ${email}.`
})
