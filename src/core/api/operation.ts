/** A GraphQL operation, together with the types of its variables and its response. */
export interface Operation<Data, Variables> {
  readonly name: string
  readonly text: string
  /** Never set. It only carries the types. */
  readonly types?: (variables: Variables) => Data
}
