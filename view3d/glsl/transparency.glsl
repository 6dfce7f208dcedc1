// What an object's program writes in each pass of the transparency renderers.

#if defined(TransparencyDepthPeelingSRTComplexity) || defined(TransparencyDepthPeelingMRTComplexity) || \
    defined(TransparencyDepthPeelingSRTFirstPass) || defined(TransparencyDepthPeelingSRTPeelLayer)
#define NoColors  // the pass wants depths or counts only
#endif
