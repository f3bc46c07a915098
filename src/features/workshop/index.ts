declare module '../../core/navigation/route' {
  interface PageArguments {
    '/workshop': object
  }
}
