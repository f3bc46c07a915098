/** A GraphQL operation, together with the types of its variables and its response. */
export interface Operation<Data, Variables> {
  readonly name: string
  readonly text: string
  /** Never set, only read by the type checker. */
  readonly types?: (variables: Variables) => Data
}
