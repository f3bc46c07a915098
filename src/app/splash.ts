/** `index.html` shows it from the very first moment. */
export function takeSplashAway(): void {
  document.getElementById('splash')?.remove()
}
