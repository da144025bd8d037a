import type { AiSimulPauseCause, AiSimulSnapshot } from '@/shell/bridge/contract'

const pauses: Partial<Record<AiSimulPauseCause, string[]>> = {
  meetingDisconnected: ['meetingDisconnected.title', 'meetingDisconnected.description'],
  networkError: ['floatingStatus.networkError'],
  serviceError: ['floatingStatus.serviceError'],
  sessionDurationLimit: ['floatingStatus.durationLimit', 'floatingStatus.durationLimitDescription'],
  deviceDisconnected: ['floatingStatus.deviceDisconnected'],
}

/** Keys of what the user has to know instead of the words; none while these can go on. */
export function statusLines({ status, pauseCause, disconnectedSide }: AiSimulSnapshot) {
  if (status === 'waitingForMeeting') return ['meetingWaiting.status']
  // The cause of the reconnection is a pause's cause already.
  if (status === 'reconnecting') return ['sessionDialogs.reconnecting']
  if (pauseCause === 'singleEarDisconnected') {
    const side = disconnectedSide === 'right' ? 'right' : 'left'
    return [`floatingStatus.${side}EarDisconnected`]
  }
  return (pauseCause && pauses[pauseCause]) || []
}
