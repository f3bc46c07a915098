// Imported first: some packages check more while they are developed with, and decide so when they are loaded.
process.env.NODE_ENV = 'production'
