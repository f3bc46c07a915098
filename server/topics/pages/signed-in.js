// Leaves the answer where the app waits for it. Without a window of its own the app is right here, and starts again
// where the user was: that is kept as the browser's history keeps it over a reload.
const { answer, window: windowKind } = document.querySelector('[data-answer]').dataset
localStorage.setItem('signInAnswer', answer)
if (windowKind === 'own') window.close()
else {
  history.replaceState({ ...JSON.parse(sessionStorage.getItem('signInPlace')), step: 0 }, '', '/')
  location.reload()
}
