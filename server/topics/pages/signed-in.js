// Leaves the answer where the app waits for it. Without a window of its own the app is right here, and starts again.
const { answer, window: place } = document.querySelector('[data-answer]').dataset
localStorage.setItem('signInAnswer', answer)
if (place === 'own') window.close()
else location.replace('/')
