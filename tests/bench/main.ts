import { measure } from './figure'
import { bridge, start } from './shell'

for (const figure of [start, bridge]) await measure(figure)
