/** The page of the floating ball. It stays open all day, so it is nothing but a picture and this. */
import { desktopBridge } from '../foundation/bridge'
import { followGestures } from './gestures'

if (desktopBridge)
  followGestures(document.querySelector<HTMLElement>('#ball')!, desktopBridge.floatingBall)
