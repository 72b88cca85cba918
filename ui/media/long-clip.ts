/** From this length on a clip is looked at in moments. */
export { LONG_CLIP_SECONDS } from '../veloran/model/moment-policy.ts';
