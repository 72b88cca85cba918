import { useStore } from 'zustand';
import { useFilm, useFlow } from '../flow/context.ts';
import type { TagStep } from './tag-step.ts';

/** What the step says, on screen: it follows from the film, where its files are, and the gates. */
export const useTagStep = <Part>(step: TagStep, read: () => Part): Part => {
  const { footage, frameRates, documentary } = useFlow();
  useStore(step.state);
  useStore(footage.state);
  useStore(documentary.sound.outlook);
  useStore(documentary.script.state);
  useStore(frameRates.state, ({ gate }) => gate);
  return useFilm(read);
};
