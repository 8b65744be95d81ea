/**
 * Hides the cookie banner once a button in it is clicked.
 */
const banner = document.querySelector('.cookies')
banner.addEventListener('click', ({ target }) => {
  banner.hidden = target.matches('button')
})
