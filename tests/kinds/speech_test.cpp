// Text To Speech: a spoken line holds its state until it is said, and a computer without a voice holds nobody up.
#include "sound_stage.h"

using namespace stage;

class SpeechTest : public SoundStage {
protected:
	static constexpr const char *SAY = "SCTextToSpeechAction";

	void SetUp() override {
		SoundStage::SetUp();
		engine::display().features.insert(DisplayServer::FEATURE_TEXT_TO_SPEECH);
		engine::display().seconds_per_letter = 0.1;
	}
	static const std::vector<engine::Speech> &spoken() { return engine::display().spoken; }
};

TEST_F(SpeechTest, ItsLines) {
	expect_summaries({
			{SAY, {}, "Say \"Hello\""},
			{SAY, {{"text", "  Turn\nleft "}}, "Say \"Turn left\""},
			{SAY, {{"text_variable", "score"}}, "Say [score]"},
	});
	expect_complaints(
			{{SAY, {{"text", " \n"}, {"wait_until_said", true}}, "Text To Speech on Machine has no words to"}});
}

TEST_F(SpeechTest, SaysItsWordsAsAsked) {
	play(Array::make(make(SAY,
							 {{"text", "{score} points for {target}"}, {"volume", 99.5}, {"pitch", 5}, {"rate", 0},
									 {"interrupt", false}}),
				 make(SAY, {{"text_variable", "score"}, {"volume", -3}}), make(SAY, {{"text_variable", "nobody"}})),
			{{"score", 5}}, hero);
	ASSERT_EQ(spoken().size(), 2u);
	EXPECT_EQ(spoken()[0].text, "5 points for Hero");
	EXPECT_EQ(spoken()[0].volume, 100);
	EXPECT_EQ(spoken()[0].pitch, 2);
	EXPECT_NEAR(spoken()[0].rate, 0.1, 1e-6);
	EXPECT_FALSE(spoken()[0].interrupt);
	EXPECT_EQ(spoken()[1].text, "5");
	EXPECT_EQ(spoken()[1].volume, 0);
	EXPECT_TRUE(warnings.empty());
}

TEST_F(SpeechTest, AsksForTheVoicesOfALanguageOnce) {
	// They are remembered for as long as the program runs, so these two languages are of this test alone.
	engine::display().voices["xx"].push_back("Anna");
	engine::display().voices["xx"].push_back("Bert");
	for (int i = 0; i < 2; i++) {
		for (const char *language : {"xx", "yy"}) {
			act(SAY, {{"language", language}});
		}
	}
	EXPECT_EQ(engine::display().voice_questions, 2);
	ASSERT_EQ(spoken().size(), 4u);
	EXPECT_EQ(spoken()[2].voice, "Anna");
	EXPECT_EQ(spoken()[3].voice, "");
}

TEST_F(SpeechTest, ALineHoldsItsStateUntilItIsSaid) {
	const Ref<Resource> line = make(SAY, {{"text", "Go on"}, {"wait_until_said", true}});
	EXPECT_NEAR(seconds_until_done(wait_for(line)), 0.5, 3 * FRAME);
	engine::display().seconds_per_letter = 0;
	EXPECT_NEAR(seconds_until_done(wait_for(line)), 1, 3 * FRAME) << "never begun";
}

TEST_F(SpeechTest, WithoutAVoiceTheGameGoesOnAfterOneMessage) {
	engine::display().features.clear();
	const Ref<Resource> kind = make(SAY);
	kind->call("set_said_there_is_no_voice", false);
	for (int i = 0; i < 3; i++) {
		EXPECT_LT(seconds_until_done(wait_for(make(SAY, {{"wait_until_said", true}}))), 0.1);
	}
	ASSERT_EQ(warnings.size(), 1u);
	EXPECT_TRUE(warnings[0].starts_with(
			"Text To Speech on Machine: this computer has no voice to speak with, so \"Hello\" is not heard, and"));
	EXPECT_TRUE(kind->call("said_there_is_no_voice"));
	EXPECT_TRUE(spoken().empty());
}
