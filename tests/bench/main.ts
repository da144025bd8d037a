import { measure } from './figure'
import { bridge, start } from './shell'
import { firstWord } from './translation'

for (const figure of [start, bridge, firstWord]) await measure(figure)
