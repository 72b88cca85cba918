import type { Feature } from '../channels.ts';
import { killPipeline, slots } from '../tools/children.ts';

export const pipelineChannels: Feature = () => ({
  'cancel-pipeline': () => {
    const isRunning = slots.pipelineProcess !== null;
    killPipeline();
    return isRunning;
  },
});
