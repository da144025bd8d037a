/** The page of the floating ball. It stays open all day, so it is nothing but a picture and this. */
import { useDesktopBridge } from '../foundation/bridge'
import { followGestures } from './gestures'

followGestures(document.querySelector<HTMLElement>('#ball')!, useDesktopBridge().floatingBall)
