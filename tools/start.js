import { buildApp, installPackages, runServer } from './prepare.js'

installPackages()
buildApp()
runServer()
