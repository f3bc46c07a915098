/**
 * Does one thing after the other, whatever becomes of each: what the user has changed reaches the server in that order,
 * and the last word holds.
 *
 *     readonly #inOrder = inOrder()
 *     await this.#inOrder(() => save(count))
 *
 * What is `due` waits no longer for its turn: the user leaves, and the app may be closed for good.
 */
export function inOrder(): <Answer>(work: () => Promise<Answer>, due?: Promise<void>) => Promise<Answer> {
  let last: Promise<unknown> = Promise.resolve()
  return (work, due) => {
    const answer = (due ? Promise.race([last, due]) : last).then(work)
    last = Promise.allSettled([last, answer])
    return answer
  }
}
