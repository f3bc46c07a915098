/** One GraphQL operation as it is sent; the types of its answer and its variables travel with it. */
export interface Operation<Answer, Variables> {
  readonly name: string
  readonly text: string
  /** Only for the type checker. */
  readonly types?: (variables: Variables) => Answer
}
