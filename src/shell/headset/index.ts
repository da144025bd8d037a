export { registerHeadsetIpc } from './earbuds/headset-bridge'
export { closeAiSimulFloatingWindow } from './floating-window'
export { registerAiSimultaneousInterpretationIpc } from './session-bridge'
export { releaseHeadset, stopSessionWithUnseenPage } from './session-end'
