// The configuration of a class that brings none of its own.
import { FuncDomainType, InspireType, MemberShowType, WhetherPushStream } from '@/enum/commonData/studentTplConf';
import { ViewId } from '../enums';

/**
 * Both domains below spread this object, so they share one showSwitch. Changing it in place for
 * one domain changes it for the other too, even in the copy that createFallback makes, because
 * structuredClone keeps shared references.
 */
const domain = { showSwitch: { vipTag: 1, title: 1, name: 1, inspire: 1 }, inspireType: InspireType.SCORE };

/**
 * interactConf and styleConf are JSON texts that get unfolded when setStudentTplConf runs. The
 * initial template does not go through that setter, so the styles of a fresh page come from
 * defaultStyleConf and not from here.
 */
export const defaultStudentTplConf = {
  selfDomain: { ...domain, whetherPushStream: WhetherPushStream.PUSH },
  memberDomain: { ...domain, memberShowType: MemberShowType.AVATAR },
  funcDomainType: FuncDomainType.CHART,
  interactConf: '',
  styleConf: '',
};

/**
 * The keys are what getStyleConfValue is called with. A template that brings styles replaces this
 * record as a whole, without merging, so a key it leaves out then reads as an empty object instead
 * of the value given here.
 */
export const defaultStyleConf = {
  teacher_streamconf: { type: 1 },
  fastmode_student_stream: { audio: 0, video: 0 },
  fastmode_own_stream: { preview: 0, audio: 0, video: 0 },
  has_lesson_status: { type: 0 },
  refresh_btn_funs: { statusloop: 0 },
  signo_local_source: { type: 1 },
  signo_lcs_channel: { type: 0 },
  signo_filter_blacklist: {},
  guide_config: { show_switch: 0, guide_style: 0 },
  net_config: { show_switch: 0 },
  progressbar_visible: { type: 2 },
  islive_conf: { type: 0 },
  playback_play_invisible: { type: 1 },
  fast_mode: { show_switch: 1 },
  help_center: { show_switch: 1 },
  speed_switch: { show_switch: 0 },
  fullscreen_switch: { show_switch: 1 },
  clarity_switch: { show_switch: 0 },
  interact_voice: { historySwitch: 1 },
  ipad_adapt: { adaptSwitch: 0 },
  interact_blank_card: { answerResultStyle: 0 },
  interact_option_card: { answerResultStyle: 0 },
  interact_red: { clickRedShowListSwitch: 0, clickRedFirstAnswerSwitch: 1, normalRedFirstAnswerSwitch: 1 },
  interact_speech: { showType: 0 },
  interact_yesno_card: { showType: 0 },
  playback_complete_prompt: { type: 1 },
};

/** In fractions of the parent. */
type Box = [x: number, y: number, width: number, height: number];

/**
 * The values in more are spread last and so win over the zeros: center ends with corner 8.
 * Fractions multiply down the tree. In a room of 1080 by 700, main is 651 high, and center comes
 * to about 846 by 634, which is close to 4:3.
 */
const view = (viewId: number, description: string, [x, y, width, height]: Box, more: object) => ({
  ...{ viewId, description, x, y, width, height, corner: 0, priority: 0, layoutType: 0 },
  ...more,
});

/**
 * Several views refer to this same object, and chat passes it on to two more. Code that wants to
 * recolour one view has to give it a new background rather than change this one.
 */
const background = { type: 'color', value: '#343450' };
const chat = { corner: 8, priority: 2, background };

/** The offline room passes its own values: its areas lie a little lower, and its chat is another one. */
export const defaultUiConfig = ({
  y = 0.014,
  chatId = ViewId.chatContentTea,
  chatName = 'chatContentTea',
}: { y?: number; chatId?: number; chatName?: string } = {}) => ({
  room: view(ViewId.room, 'room', [0, 0, 1, 1], {
    ratio: '1080:700',
    background: { type: 'color', value: '#262332' },
    children: [
      view(ViewId.header, 'header', [0, 0, 1, 0.07], { background }),
      view(ViewId.main, 'main', [0, 0.07, 1, 0.93], {
        children: [
          view(ViewId.center, 'center', [0.007, y, 0.783, 0.974], {
            corner: 8,
            background,
            children: [view(ViewId.course, 'course', [0, 0, 1, 1], { corner: 8, background })],
          }),
          view(ViewId.side, 'func', [0.798, y, 0.195, 0.974], {
            priority: 1,
            children: [
              view(ViewId.teacherAvatar, 'teacherAvatar', [0, 0, 1, 0.271], { background }),
              view(chatId, chatName, [0, 0.284, 1, 0.628], chat),
              view(ViewId.chatInput, 'chatInput', [0, 0.924, 1, 0.076], chat),
            ],
          }),
        ],
      }),
    ],
  }),
});
