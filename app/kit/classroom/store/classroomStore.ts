// The store of each page of a live class, the overlay page included.
import { CommonData } from '../commonData';
import { Definition, LoadingAreaStatus } from '../enums';
import { isRoomPage } from '../environment';
import { write, writeError } from '../log';
import { buildStore, field } from './builder';
import { hotChatFields, type Open, rootFields, uiFields } from './fields';

/** How sharp the stream is until the pupil chooses. */
export function getDefaultDefinition(): Definition {
  if (!isRoomPage()) return Definition.HD;
  const { definition } = (CommonData.getMixRoomVideoInfo?.() ?? {}) as { definition?: string };
  if (!definition) return Definition.HD;
  try {
    const { default: key } = JSON.parse(definition) as { default?: string };
    const chosen = Object.entries(Definition).find(([name]) => name === key)?.[1] ?? Definition.HD;
    write('[store]: getDefaultDefinition', chosen);
    return chosen;
  } catch (error) {
    writeError('[store]: getDefaultDefinition', error);
    return Definition.HD;
  }
}

function startingCredit(): unknown {
  const credit = CommonData.getCredit();
  return credit && credit !== 'undefined' ? credit : 0;
}

export const createClassroomStore = () =>
  buildStore({
    root: {
      ...rootFields(),
      containerStatus: field(0, 'setContainerStatus'),
      credit: field(startingCredit(), 'setCredit'),
      isPowerMode: field(CommonData.getIsPowerMode?.() === true, 'setPowerMode'),
      isChatOpen: field(false, 'setChatOpen'),
      isRtmpQuality: field(getDefaultDefinition(), 'setRtmpQuality'),
      answerResultToggle: field(false),
      answerData: field<Open>({}, 'setAnswerData', { flips: 'answerResultToggle', logTag: '[答题反馈]' }),
      energyDataToggle: field(false),
      energyData: field<Open>({}, 'setEnergyData', { flips: 'energyDataToggle' }),
      showSignAddition: field<Open>({}, 'setShowSignAddition'),
      showSignList: field(false, 'setShowSignList'),
      videoSignListData: field(
        {
          pictures: { height: 0, pid: '', url: '', width: 0 },
          signtime: 0,
          signtype: 0,
          title: '很重要',
          titletype: 1,
        },
        'setVideoSignListData',
      ),
      videoSignTime: field(0, 'setVideoSignTime'),
      isVideoSignTime: field(0, 'setIsVideoSignTime'),
      loadingArea: field<Open>({ errMsg: '', errType: 0, tid: 0, status: LoadingAreaStatus.PASS }, 'setLoadingArea'),
    },
    modules: {
      hotChat: {
        ...hotChatFields(),
        HOT_WORD_CONF: field<Open>({ show: false }, 'SET_HOT_WORD_CONF'),
        CHAT_BOX_CONF: field<Open>({ show: false }, 'SET_CHAT_BOX_CONF'),
      },
      ui: uiFields(),
      network: { NETWORK_LATE_TIME: field('', 'SET_NETWORK_LATE_TIME') },
    },
    logPrefix: '[store]:',
  });

export const classroomStore = createClassroomStore();
