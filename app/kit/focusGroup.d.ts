import 'vue';

declare module 'vue' {
  interface HTMLAttributes {
    /** Makes the buttons in this element a single stop for Tab. The arrow keys lead from one to the next. */
    focusgroup?: string;
    /** In such a group, Tab leads to the button with this mark. */
    focusgroupstart?: true;
  }
}
