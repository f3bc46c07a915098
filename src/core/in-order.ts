/**
 * Does one thing after the other, whatever becomes of each: what the user has changed reaches the server in that order,
 * and the last word holds.
 *
 *     readonly #inOrder = inOrder()
 *     await this.#inOrder(() => save(count))
 */
export function inOrder(): <Answer>(work: () => Promise<Answer>) => Promise<Answer> {
  let last: Promise<unknown> = Promise.resolve()
  return (work) => {
    const answer = last.then(work)
    last = answer.catch(() => undefined)
    return answer
  }
}
