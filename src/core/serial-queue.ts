/**
 * Runs tasks one after the other, even if one fails, so that the user's last change wins on the server.
 *
 *     readonly #inOrder = createSerialQueue()
 *     await this.#inOrder(() => save(count))
 *
 * Once `due` resolves, the task starts without waiting for its turn, because the app may be closed.
 */
export function createSerialQueue(): <Answer>(
  work: () => Promise<Answer>,
  flushed?: Promise<void>,
) => Promise<Answer> {
  let last: Promise<unknown> = Promise.resolve()
  return (work, due) => {
    const answer = (due ? Promise.race([last, due]) : last).then(work)
    last = Promise.allSettled([last, answer])
    return answer
  }
}
