// Stores the result of signing in where the app expects it. If the sign-in page has replaced the app instead
// of opening in a window of its own, the app starts again at the page that the user has left.
const { answer, window: windowKind } = document.querySelector('[data-answer]').dataset
localStorage.setItem('signInAnswer', answer)
if (windowKind === 'own') window.close()
else {
  history.replaceState({ ...JSON.parse(sessionStorage.getItem('signInPlace')), step: 0 }, '', '/')
  location.reload()
}
