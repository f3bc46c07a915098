// Must be imported first: some packages decide when they are loaded whether to run additional checks for
// development.
process.env.NODE_ENV = 'production'
